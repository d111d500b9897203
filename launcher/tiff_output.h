#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "interfaces/acquire.h"
#include "launcher/delivered_block.h"
#include "launcher/file_window.h"
#include "launcher/picture_format.h"
#include "platform/files/new_file.h"

/// The numbers have texts like the results of a module.
enum class OutputStatus : std::int16_t {
  good = 0,
  writeFailed = -2,
  notCreated = -3,
  incomplete = -4,  ///< a part was not delivered or can't be read back
  noMemory = -5,
};

/// The file of one picture, written while the module delivers. It takes its place when it is complete; until
/// then, and after any failure, what stood there before stays.
class TiffOutput {
 public:
  TiffOutput(const std::string& path, const AcquireRecord& record);

  OutputStatus status() const { return status_; }
  /// Puts the block that the record holds into the file.
  void writeImageStrips(const AcquireRecord& record);
  /// Adds the thumbnail and puts the file in its place.
  void finish();

 private:
  bool writeHeader();
  void writeRows(const DeliveredBlock& block);
  void placeRows(const DeliveredBlock& block);
  void writeThumbnailResource();
  void fail(OutputStatus status);

  PictureFormat format_;
  NewFile file_;
  FileWindow window_;
  std::vector<std::byte> pixels_;  ///< converted rows
  std::int64_t missingSamples_;
  OutputStatus status_ = OutputStatus::good;
};
