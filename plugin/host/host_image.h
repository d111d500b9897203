#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "imaging/row_source.h"
#include "interfaces/acquire.h"

/// How a picture lies in the blocks that the host gets.
class HostImage {
 public:
  /// Without `interleaves` the planes of a row follow each other.
  HostImage(const RowFormat& format, bool interleaves);

  const RowFormat& format() const { return format_; }
  std::size_t rowBytes() const;
  /// Rows of a full block.
  int blockRows() const;

  /// Tells the host what it will get.
  void prepareHostImageRecord(AcquireRecord& record, const std::string& name) const;
  /// Takes the rows of the next block.
  std::vector<std::byte> readBlock(RowSource& rows) const;
  void presentBlock(AcquireRecord& record, std::span<std::byte> block, int firstRow) const;

 private:
  template <class Sample>
  void convertRow(std::span<Sample> row, std::span<std::byte> target) const;

  RowFormat format_;
  bool interleaves_;
};
