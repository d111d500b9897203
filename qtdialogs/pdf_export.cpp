/*
 * Turns a linked list of raw picture files into a PDF with one A4 page per picture and deletes the
 * raw files afterwards. `PageWriter` handles a picture row by row: it reads, predicts, hands the
 * bytes to the document for compression and asks whether to cancel. Problems travel as exceptions
 * up to `exportPdf`, which returns false and leaves the code in `errno`. The raw files are removed
 * only once the document is finished, so a failed export can be repeated.
 */
#include "qtdialogs/pdf_export.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <system_error>

#include "platform/files/stream.h"
#include "platform/text.h"
#include "qtdialogs/pdf_document.h"

namespace {

constexpr double pageWidth = 595.276, pageHeight = 841.89;  // A4 in points

[[noreturn]] void fail(int error) {
  throw std::system_error(error, std::generic_category());
}

std::string points(double length) {
  // PDF numbers have no exponent form, so lengths are written in fixed point.
  return formatFixedPoint(length, 3);
}

/// Each sample as its difference from the pixel to the left, which compresses far better.
void predictRow(std::span<const std::uint8_t> raw, std::size_t channels, std::span<std::uint8_t> row) {
  for (std::size_t first = 0; first < raw.size(); first += channels) {
    for (std::size_t channel = 0; channel < channels; ++channel) {
      // The file stores blue first and the PDF wants red first. The pixels 10 20 30 and 12 25 33
      // become 30 20 10 and 3 5 2. With one channel the order stays as it is.
      const std::size_t blueFirst = first + channels - 1 - channel;
      // The first pixel is taken against 0. Differences wrap: 5 after 10 gives 251, and the reader
      // adds modulo 256.
      row[first + channel] = std::uint8_t(raw[blueFirst] - (first > 0 ? raw[blueFirst - channels] : 0));
    }
  }
}

class PageWriter {
 public:
  PageWriter(const PdfPageList& pages, const PdfPathHolder& target)
      : pages_(pages), document_(target.path, target.mayReplace) {
    // Counts the rows of all pages beforehand, so the total reported to the callback stays the
    // same.
    for (const PdfPageNode* page = pages.first; page; page = page->next) allRows_ += page->height;
  }

  void write() {
    // Each page names the tree as its parent, but the tree's list of pages is complete only at the
    // end. So its number is reserved first and its object written last.
    const int pageTree = document_.reserveObject();
    std::string references;
    int count = 0;
    for (const PdfPageNode* page = pages_.first; page; page = page->next, ++count)
      references += PdfDocument::reference(addPage(*page, pageTree)) + " ";
    document_.writeObject(
        pageTree, "<< /Type /Pages /Kids [" + references + "] /Count " + std::to_string(count) + " >>");
    document_.finish(
        document_.addObject("<< /Type /Catalog /Pages " + PdfDocument::reference(pageTree) + " >>"));
  }

 private:
  /// The picture hangs in the upper left corner.
  int addPage(const PdfPageNode& page, int pageTree) {
    // Comes first because it rejects sizes below 1, by which the next line divides.
    const int picture = addPicture(page);
    // The smaller ratio makes both sides fit. A picture of 1000 x 1000 gets 0.595276 and is
    // 595.276 points high. PDF counts from the bottom, so its lower edge lies at 841.89 - 595.276
    // = 246.614.
    const double scale = std::min(pageWidth / page.width, pageHeight / page.height);
    const double width = page.width * scale, height = page.height * scale;
    const std::string drawing = "q " + points(width) + " 0 0 " + points(height) + " 0 " +
                                points(pageHeight - height) + " cm /Picture Do Q";
    const int contents = document_.addStream("", std::as_bytes(std::span(drawing)));
    return document_.addObject("<< /Type /Page /Parent " + PdfDocument::reference(pageTree) +
                               " /MediaBox [0 0 " + points(pageWidth) + " " + points(pageHeight) +
                               "] /Resources << /XObject << /Picture " + PdfDocument::reference(picture) +
                               " >> >> /Contents " + PdfDocument::reference(contents) + " >>");
  }

  int addPicture(const PdfPageNode& page) {
    CblFileStream raw(page.rawPath ? page.rawPath : "");
    if (page.width < 1 || page.height < 1) fail(EINVAL);
    if (!raw.openForReading()) fail(EIO);
    // The file size tells grey from colour: for 4 x 2 pixels, 8 bytes mean grey. Other sizes count
    // as colour, and `putRows` fails if the file is too short for that.
    const int channels = raw.size() == std::int64_t(page.width) * page.height ? 1 : 3;
    const std::string width = std::to_string(page.width);
    // Predictor 2 makes the reader undo `predictRow`, so colours and columns must match its rows.
    // A profile is written as an object of its own while this text is built, before the picture's
    // stream begins.
    const std::string entries =
        "/Type /XObject /Subtype /Image /Width " + width + " /Height " + std::to_string(page.height) +
        " /BitsPerComponent 8 /ColorSpace " + addColorSpace(page.profile, channels) +
        " /DecodeParms << /Predictor 2 /Colors " + std::to_string(channels) + " /Columns " + width + " >>";
    return document_.addStream(entries,
                               [&](const PdfDocument::Put& put) { putRows(page, channels, raw, put); });
  }

  /// A profile for other colours than the picture's is left out.
  std::string addColorSpace(std::span<const std::byte> profile, int channels) {
    constexpr std::size_t headerBytes = 128, spaceInHeader = 16;
    const std::string device = channels == 1 ? "/DeviceGray" : "/DeviceRGB";
    // The size test comes first, because the four letters for the colour space are read from
    // within the header. "RGB " is padded with a blank.
    if (profile.size() < headerBytes ||
        ByteReader(profile.subspan(spaceInHeader)).characters(4) != (channels == 1 ? "GRAY" : "RGB "))
      return device;
    const int stream =
        document_.addStream("/N " + std::to_string(channels) + " /Alternate " + device, profile);
    return "[/ICCBased " + PdfDocument::reference(stream) + "]";
  }

  void putRows(const PdfPageNode& page, int channels, CblFileStream& raw, const PdfDocument::Put& put) {
    std::vector<std::uint8_t> rawRow(std::size_t(page.width) * std::size_t(channels)), row(rawRow.size());
    for (int y = 0; y < page.height; ++y) {
      if (raw.read(rawRow.data(), rawRow.size()) != rawRow.size()) fail(EIO);
      predictRow(rawRow, std::size_t(channels), row);
      put(std::as_bytes(std::span(row)));
      // The count runs on across pages: with two pages of 100 rows, the second starts at 101 of
      // 200. A true result cancels.
      if (pages_.isCancelled && pages_.isCancelled(++doneRows_, allRows_)) fail(ECANCELED);
    }
  }

  const PdfPageList& pages_;
  PdfDocument document_;
  std::int64_t doneRows_ = 0, allRows_ = 0;
};

}  // namespace

bool exportPdf(const PdfPageList& pages, const PdfPathHolder& target) {
  int error = 0;
  try {
    // Checked before the writer opens the target.
    if (!pages.first) fail(EINVAL);
    PageWriter(pages, target).write();
    for (const PdfPageNode* page = pages.first; page; page = page->next) std::remove(page->rawPath);
    return true;
  } catch (const std::system_error& failure) {
    error = failure.code().value();
  } catch (const std::bad_alloc&) {
    error = ENOMEM;
  }
  // Set last, since cleaning up the writer and the exception may change `errno`.
  errno = error;
  return false;
}
