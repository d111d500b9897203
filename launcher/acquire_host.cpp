/*
 * Drives an acquire module through its calls and writes each picture that it delivers to a TIFF
 * file. All calls share one record, one data pointer and one result: the module fills the record,
 * `TiffOutput` takes the block from it, and the result steers the loops. The first negative code
 * of the module or of a file is kept and becomes one message after the last call.
 */
#include "launcher/acquire_host.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <new>
#include <numeric>

#include "launcher/launcher_texts.h"
#include "launcher/tiff_output.h"
#include "platform/files/paths.h"
#include "platform/record_text.h"
#include "platform/text.h"

namespace {

/// Half of what the machine has.
std::int32_t grantedMemory() {
  // The product is made in 64 bits. With 8 GiB the half is above 2 GiB and is cut to 2147483647,
  // the most that the result can hold.
  const std::int64_t physical = std::int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE);
  constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
  return std::int32_t(std::clamp<std::int64_t>((physical + 655'360) / 2, 0, most));
}

void fillHostRecord(AcquireRecord& record, const HostOptions& options) {
  record = {};
  record.maxData = grantedMemory();
  record.imageHRes = record.imageVRes = 72;
  for (auto* table : {record.redLUT, record.greenLUT, record.blueLUT}) std::iota(table, table + 256, 0);
  std::iota(std::begin(record.planeMap), std::end(record.planeMap), 0);
  record.hostSig = host_signature::launcher;
  // The record only points into the options, here and at the picture's name, so they must outlive
  // the host.
  record.platformData = &options.window;
  record.canFinalize = 1;
  record.launcherRequest = options.serviceDialog ? serviceDialogRequest : 0;
  record.launcherPicture = options.picture.empty() ? nullptr : options.picture.c_str();
}

class AcquireHost {
 public:
  AcquireHost(AcquireEntryPoint entryPoint, const HostOptions& options, const HostDialogs& dialogs)
      : entryPoint_(entryPoint), dialogs_(dialogs) {
    fillHostRecord(record_, options);
  }
  ~AcquireHost() {
    std::free(data_);  // NOLINT(cppcoreguidelines-no-malloc): the module allocated it for the host
  }
  AcquireHost(const AcquireHost&) = delete;
  AcquireHost& operator=(const AcquireHost&) = delete;

  /// The first failure of the module or of a file; 0 when there was none.
  std::int16_t run() {
    // A module that can't prepare gets no finalize. A positive result ends the run too, but leaves
    // `failure_` at 0.
    if (call(AcquireSelector::prepare) != acquireDone) return failure_;
    while (call(AcquireSelector::start) == acquireDone) {
      const bool isFileGood = acquireImage();
      // `result_` is that of finish here, so a module that failed while it delivered one picture
      // can go on to the next.
      if (!isFileGood || result_ != acquireDone || !record_.acquireAgain) break;
    }
    if (record_.wantFinalize) call(AcquireSelector::finalize);
    return failure_;
  }

 private:
  std::int16_t call(AcquireSelector selector) {
    entryPoint_(static_cast<std::int16_t>(selector), &record_, &data_, &result_);
    keepFailure(result_);
    return result_;
  }

  /// The calls that follow mustn't hide it.
  void keepFailure(std::int16_t code) {
    if (code < 0 && failure_ == 0) failure_ = code;
  }

  /// It answers false when the file failed. A module that fails may still have further pictures.
  bool acquireImage() {
    OutputStatus status = OutputStatus::good;
    // The number rises for a cancelled picture too, while the name changes only with a chosen
    // file.
    if (const auto path = dialogs_.askForFileName(proposeFileName(record_, lastName_, ++imageNumber_))) {
      lastName_ = getFileNamePart(*path);
      status = writeImage(*path);
      keepFailure(static_cast<std::int16_t>(status));
    }
    // Even a cancelled picture or a failed file gets its finish after the start.
    call(AcquireSelector::finish);
    return status == OutputStatus::good;
  }

  OutputStatus writeImage(const std::string& path) try {
    TiffOutput output(path, record_);
    while (output.status() == OutputStatus::good && call(AcquireSelector::proceed) == acquireDone) {
      // No data marks the end of the picture. Only then is the file finished; a failed call leaves
      // the loop without it.
      if (!record_.data) {
        output.finish();
        break;
      }
      output.writeImageStrips(record_);
    }
    return output.status();
  } catch (const std::bad_alloc&) {
    return OutputStatus::noMemory;
  }

  AcquireEntryPoint entryPoint_;
  const HostDialogs& dialogs_;
  AcquireRecord record_;
  void* data_ = nullptr;  ///< the module's own
  std::int16_t result_ = acquireDone;
  std::int16_t failure_ = 0;
  int imageNumber_ = 0;
  std::string lastName_;
};

/// What the user reads about a negative result of a module or a file.
std::string hostErrorText(std::int16_t code) {
  // The texts stand in the table in the order of their codes.
  const auto after = [](LauncherText first, int steps) {
    return launcherText(LauncherText(int(first) + steps));
  };
  // -3 takes the third text after `importFailed`, -30001 the first after `wrongParameters`. Other
  // codes are shown widened with their sign, -108 as ffffff94.
  if (code >= -5) return after(LauncherText::importFailed, -code);
  if (code <= -30000 && code >= -30002) return after(LauncherText::wrongParameters, -30000 - code);
  return launcherText(LauncherText::unknownError) + " (" + std::to_string(code) + " = " +
         hexadecimal(std::uint32_t(std::int32_t(code))) + ")";
}

}  // namespace

void runHostLoop(AcquireEntryPoint entryPoint, const HostOptions& options, const HostDialogs& dialogs) {
  // The host is gone, and the module's data freed, before the message appears.
  const std::int16_t failure = AcquireHost(entryPoint, options, dialogs).run();
  if (failure != 0) dialogs.showError(hostErrorText(failure));
}

std::string proposeFileName(const AcquireRecord& record, const std::string& lastName, int imageNumber) {
  std::string name =
      pascalToCString(std::span(reinterpret_cast<const char*>(record.filename), sizeof record.filename));
  for (const char separator : {'/', '\\'}) std::ranges::replace(name, separator, '-');
  // An empty name or `..` isn't plain and falls through: `sea.tiff` and 4 then give `sea4.tiff`.
  if (isPlainFileName(name)) return name;

  const PathParts last = splitPath(lastName.empty() ? launcherText(LauncherText::defaultFileName) : lastName);
  return last.name + (imageNumber > 1 ? std::to_string(imageNumber) : "") + last.extension;
}
