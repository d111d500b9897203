#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/byte_reader.h"

enum class SeekFrom { position = 0, start = 1, end = 2 };

/// A file read and written at a position, with a byte order for its multi-byte values. A stream that is not
/// open answers every operation with 0 (`seek`: -1).
class CblFileStream {
 public:
  CblFileStream() = default;
  explicit CblFileStream(std::string path) : path_(std::move(path)) {}
  virtual ~CblFileStream() = default;
  CblFileStream(const CblFileStream&) = delete;
  CblFileStream& operator=(const CblFileStream&) = delete;

  /// Closes the stream and turns it to another file.
  void setPath(std::string path);
  const std::string& path() const { return path_; }

  /// `mode` as for `fopen`.
  virtual bool openForReading(const char* mode = "rb");
  virtual bool close();
  virtual bool isOpen() const { return file_ != nullptr; }
  virtual bool atEnd();
  /// The number of bytes that were there.
  virtual std::size_t read(void* destination, std::size_t count);
  virtual std::size_t write(const void* source, std::size_t count);
  /// The new position, which never lies outside the contents.
  virtual std::int64_t seek(std::int64_t offset, SeekFrom origin);
  virtual std::int64_t size() { return file_ ? size_ : 0; }
  virtual std::int64_t tell();

  ByteOrder byteOrder() const { return order_; }
  void setByteOrder(ByteOrder order) { order_ = order; }
  /// Takes the byte order from the "II" or "MM" at the start of the contents; false when neither stands
  /// there.
  bool readByteOrderMark();

  /// Missing bytes read as zero; callers that need to know use `read`.
  std::uint16_t readU16() { return readValue<std::uint16_t>(); }
  std::uint8_t readByte() { return readValue<std::uint8_t>(); }

  std::int64_t rewind() { return seek(0, SeekFrom::start); }

 private:
  template <class Value>
  Value readValue() {
    Value value = 0;
    read(&value, sizeof value);
    return inByteOrder(value, order_);
  }

  struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  std::string path_;
  std::unique_ptr<std::FILE, CloseFile> file_;
  std::int64_t size_ = 0;
  ByteOrder order_ = ByteOrder::little;
};

/// The same over a whole file in memory, or over bytes that were given or written.
class CblMemoryStream : public CblFileStream {
 public:
  using CblFileStream::CblFileStream;
  /// An open stream over `contents`.
  explicit CblMemoryStream(std::vector<std::byte> contents) : contents_(std::move(contents)), open_(true) {}

  bool openForReading(const char* mode = "rb") override;
  bool close() override;
  bool isOpen() const override { return open_; }
  bool atEnd() override { return position_ >= contents_.size(); }
  std::size_t read(void* destination, std::size_t count) override;
  std::size_t write(const void* source, std::size_t count) override;
  std::int64_t seek(std::int64_t offset, SeekFrom origin) override;
  std::int64_t size() override { return static_cast<std::int64_t>(contents_.size()); }
  std::int64_t tell() override { return static_cast<std::int64_t>(position_); }

  std::span<const std::byte> contents() const { return contents_; }

 private:
  std::vector<std::byte> contents_;
  std::size_t position_ = 0;
  bool open_ = false;
};
