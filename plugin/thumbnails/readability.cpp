#include "thumbnails/readability.h"

#include <QMimeDatabase>
#include <algorithm>
#include <array>
#include <string_view>

#include "imagefiles/image_files.h"
#include "pipeline/source/file_thumbnail.h"

namespace {

/// Tells whether the bytes begin like no kind of file that the desktop knows.
bool beginsLikeNothing(const std::string& start) {
  const QMimeType type = QMimeDatabase().mimeTypeForData(QByteArray::fromStdString(start));
  return type.isDefault() || type.name() == "text/plain";
}

bool isCutOffJpeg(CblFileStream& stream) {
  stream.seek(-2, SeekFrom::end);
  return stream.readByte() != 0xFF || stream.readByte() != 0xD9;
}

bool speaksOfDamage(ReaderResult result) {
  using enum ReaderResult;
  return std::ranges::count(
             std::array{failed, missingTag, noColumns, noRows, badDataOffsets, badDataLengths, badData},
             result) != 0;
}

}  // namespace

Readability judgeUnreadFile(const PictureFile& file, const UnturnedThumbnail& attempt) {
  using namespace std::string_view_literals;
  using enum EblImageFileType;
  constexpr std::size_t telling = 4096;
  CblFileStream stream(file.path);
  if (!stream.openForReading()) return Readability::refused;
  if (file.size == 0) return Readability::damaged;
  std::string start(std::size_t(std::min<std::int64_t>(file.size, telling)), '\0');
  if (stream.read(start.data(), start.size()) != start.size()) return Readability::refused;

  const EblImageFileType type = imageTypeOfFile(file.path);
  if (type == cameraRaw || !attempt.hasReader || !speaksOfDamage(attempt.result)) return Readability::refused;
  const auto damagedIf = [](bool isDamaged) {
    return isDamaged ? Readability::damaged : Readability::refused;
  };
  if (start.starts_with("\xFF\xD8")) return damagedIf(type == jpeg && isCutOffJpeg(stream));
  if (start.starts_with("II*\0"sv) || start.starts_with("MM\0*"sv)) return damagedIf(type == tiff);
  const bool isOtherTiff = start.starts_with("II") || start.starts_with("MM");
  return damagedIf((type == jpeg || type == tiff) && !isOtherTiff && beginsLikeNothing(start));
}
