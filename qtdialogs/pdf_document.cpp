/*
 * Writes a PDF from front to back without ever returning to an earlier place. `beginObject` notes
 * where each object starts, and `finish` makes the cross-reference table from these positions, so
 * each reserved number must have been written by then. Stream data passes through `Deflater` piece
 * by piece. Write errors stay in the file object until `check` throws them.
 */
#include "qtdialogs/pdf_document.h"

#define ZLIB_CONST
#include <zlib.h>

#include <system_error>

namespace {

/// Compresses into a file. Photographs hardly get smaller with more effort.
class Deflater {
 public:
  explicit Deflater(NewFile& file) : file_(file) {
    constexpr int windowBits = 15, memoryLevel = 9;
    // `Z_RLE` looks only for repeats of the preceding byte, which is fast and suits rows of
    // differences.
    if (deflateInit2(&stream_, Z_BEST_SPEED, Z_DEFLATED, windowBits, memoryLevel, Z_RLE) != Z_OK)
      throw std::bad_alloc();
  }
  ~Deflater() { deflateEnd(&stream_); }
  // zlib's state belongs to this one `z_stream`; a copy would release it twice.
  Deflater(const Deflater&) = delete;
  Deflater& operator=(const Deflater&) = delete;

  void put(std::span<const std::byte> bytes, int flush = Z_NO_FLUSH) {
    stream_.next_in = reinterpret_cast<const Bytef*>(bytes.data());
    stream_.avail_in = uInt(bytes.size());
    // A full buffer may mean that more output is waiting. For 70000 bytes of output the loop
    // writes 65536, then 4464, and stops because room was left.
    do {
      stream_.next_out = reinterpret_cast<Bytef*>(buffer_.data());
      stream_.avail_out = uInt(buffer_.size());
      deflate(&stream_, flush);
      file_.write(std::span(buffer_).first(buffer_.size() - stream_.avail_out));
    } while (stream_.avail_out == 0);
  }
  void finish() { put({}, Z_FINISH); }

 private:
  NewFile& file_;
  z_stream stream_{};
  std::vector<std::byte> buffer_ = std::vector<std::byte>(1 << 16);
};

}  // namespace

PdfDocument::PdfDocument(const std::string& path, bool mayReplace) : file_(path, mayReplace) {
  // The second line tells other programs that the file is no plain text.
  file_.write("%PDF-1.5\n%\xE2\xE3\xCF\xD3\n");
  check();
}

void PdfDocument::check() const {
  if (!file_.isGood()) throw std::system_error(file_.error(), std::generic_category());
}

int PdfDocument::reserveObject() {
  // Holds the place until `beginObject` fills in the position. Numbers start at 1, so object 1 has
  // index 0.
  positions_.push_back(0);
  return int(positions_.size());
}

void PdfDocument::beginObject(int number) {
  positions_[std::size_t(number - 1)] = file_.tell();
  file_.write(std::to_string(number) + " 0 obj\n");
}

void PdfDocument::writeObject(int number, const std::string& contents) {
  beginObject(number);
  file_.write(contents + "\nendobj\n");
  check();
}

int PdfDocument::addObject(const std::string& contents) {
  const int number = reserveObject();
  writeObject(number, contents);
  return number;
}

int PdfDocument::addStream(const std::string& entries, const std::function<void(const Put&)>& fill) {
  const int number = reserveObject(), lengthObject = reserveObject();
  beginObject(number);
  // The compressed length isn't known yet, so the dictionary refers to an object that follows the
  // stream.
  file_.write("<< " + entries + " /Filter /FlateDecode /Length " + reference(lengthObject) + " >>\nstream\n");
  const std::int64_t start = file_.tell();
  Deflater deflater(file_);
  fill([&](std::span<const std::byte> bytes) {
    deflater.put(bytes);
    // Stops at the first failed write instead of running through the remaining data.
    check();
  });
  // zlib still holds back data, so this must come before the length is measured.
  deflater.finish();
  const std::int64_t length = file_.tell() - start;
  file_.write("\nendstream\nendobj\n");
  writeObject(lengthObject, std::to_string(length));
  return number;
}

int PdfDocument::addStream(const std::string& entries, std::span<const std::byte> bytes) {
  return addStream(entries, [&](const Put& put) { put(bytes); });
}

void PdfDocument::finish(int catalog) {
  constexpr std::size_t positionDigits = 10;
  // One more than the objects, for entry 0 in front: three objects give 4.
  const std::string count = std::to_string(positions_.size() + 1);
  // The format wants exactly 20 bytes per entry, hence the blank before each line end.
  std::string table = "xref\n0 " + count + "\n0000000000 65535 f \n";
  for (const std::int64_t position : positions_) {
    const std::string digits = std::to_string(position);
    // Also keeps the subtraction below from wrapping around.
    if (digits.size() > positionDigits) throw std::system_error(EFBIG, std::generic_category());
    table += std::string(positionDigits - digits.size(), '0') + digits + " 00000 n \n";
  }
  // `tell` runs before the write and so gives the start of the table, as `startxref` requires.
  file_.write(table + "trailer\n<< /Size " + count + " /Root " + reference(catalog) + " >>\nstartxref\n" +
              std::to_string(file_.tell()) + "\n%%EOF\n");
  if (!file_.commit()) check();
}
