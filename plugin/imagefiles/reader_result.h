#pragma once

#include <new>

#include "imagefiles/image_reader.h"

/// Does the work and answers with what stopped it.
template <class Work>
ReaderResult resultOf(const Work& work) {
  try {
    work();
    return ReaderResult::done;
  } catch (const ReaderError& error) {
    return error.result;
  } catch (const DataError&) {
    return ReaderResult::badData;
  } catch (const std::bad_alloc&) {
    return ReaderResult::noMemory;
  }
}
