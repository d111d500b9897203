#include "imagefiles/jpeg/jpeg_transform.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <turbojpeg.h>

#include <algorithm>
#include <memory>

#include "imagefiles/jpeg/jpeg_metadata.h"
#include "imagefiles/jpeg/jpeg_segments.h"
#include "imagefiles/jpeg/turned_metadata.h"
#include "platform/files/files.h"
#include "platform/files/new_file.h"
#include "platform/files/plain_file.h"
#include "platform/files/write_error.h"

namespace {

constexpr std::uint8_t progressiveFrameMarker = 0xC2, imageEndMarker = 0xD9, commentMarker = 0xFE;

bool isMetadataMarker(std::uint8_t marker) {
  return marker >= JpegMarker::app0 && marker <= commentMarker;
}

/// Tells whether the file ends with its picture, and no metadata stand between the scans.
bool holdsOnlyScans(std::span<const std::byte> scans) {
  const std::string_view bytes = ByteReader(scans).characters(scans.size());
  for (std::size_t at = bytes.find('\xFF'); at < bytes.size() - 1; at = bytes.find('\xFF', at + 1)) {
    const auto marker = std::uint8_t(bytes[at + 1]);
    if (marker == imageEndMarker) return at + 2 == bytes.size();
    if (isMetadataMarker(marker)) return false;
  }
  return false;
}

bool isXmpSegment(const JpegSegment& segment) {
  return segment.is(JpegMarker::app1, "http://ns.adobe.");
}

/// Editors count the places of the faces that they name from the corner of the stored picture.
bool namesFaces(const SegmentBytes& xmp) {
  const std::string_view text = ByteReader(xmp).characters(xmp.size());
  return text.find("stArea:") != text.npos || text.find("MPReg:Rectangle") != text.npos;
}

SegmentBytes& contentsToChange(const JpegSegments& file, JpegSegment& segment) {
  return *(segment.newContents = file.readContents(segment));
}

int exifCodeOfOrientation(const PreviewOrientation& orientation) {
  int code = 8;
  while (code > 1 && orientationEntry(orientationFromExifCode(code)) != orientationEntry(orientation)) --code;
  return code;
}

/// Gives the picture without its metadata. Throws `DataError` unless every block arrives unharmed.
std::vector<std::byte> moveJpegBlocks(std::span<const std::byte> jpeg, int exifCode, bool isProgressive) {
  constexpr int operations[] = {TJXOP_NONE,      TJXOP_HFLIP, TJXOP_ROT180,     TJXOP_VFLIP,
                                TJXOP_TRANSPOSE, TJXOP_ROT90, TJXOP_TRANSVERSE, TJXOP_ROT270};
  const std::unique_ptr<void, int (*)(tjhandle)> codec(tjInitTransform(), tjDestroy);
  if (!codec) throw std::bad_alloc();
  tjtransform operation{};
  operation.op = operations[exifCode - 1];
  operation.options = TJXOPT_PERFECT | TJXOPT_COPYNONE | (isProgressive ? TJXOPT_PROGRESSIVE : 0);
  unsigned char* moved = nullptr;
  unsigned long length = 0;
  const int result =
      tjTransform(codec.get(), reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size(), 1, &moved,
                  &length, &operation, TJFLAG_LIMITSCANS | TJFLAG_STOPONWARNING);
  const std::unique_ptr<unsigned char, void (*)(unsigned char*)> owner(moved, tjFree);
  if (result != 0) throw DataError("the blocks can't be moved");
  const auto bytes = std::as_bytes(std::span(moved, length));
  return {bytes.begin(), bytes.end()};
}

/// It writes nothing, and says false, when anything would be dropped or put elsewhere.
bool writeTurnedBlocks(CblMemoryStream& jpeg, int exifCode, NewFile& target) try {
  JpegSegments old(jpeg);
  if (exifCode == 1 || !holdsOnlyScans(jpeg.contents().subspan(std::size_t(old.scanPosition()))))
    return false;
  const OrientationEntry steps = orientationEntry(orientationFromExifCode(exifCode));
  std::vector<JpegSegment> metadata;
  for (JpegSegment& segment : old.list) {
    if (!isMetadataMarker(segment.marker)) continue;
    SegmentBytes& contents = contentsToChange(old, segment);
    if (&segment == old.findExif()) turnExifSegment(contents, steps);
    if (segment.is(JpegMarker::app13, "Photoshop 3.0")) turnResourceSegment(contents, steps);
    if (isXmpSegment(segment)) {
      if (namesFaces(contents)) return false;
      setXmpOrientation(contents, 1);
    }
    metadata.push_back(segment);
  }
  const bool isProgressive = std::ranges::count(old.list, progressiveFrameMarker, &JpegSegment::marker) != 0;
  CblMemoryStream moved(moveJpegBlocks(jpeg.contents(), exifCode, isProgressive));
  JpegSegments turned(moved);
  std::erase_if(turned.list, [](const JpegSegment& segment) { return isMetadataMarker(segment.marker); });
  turned.list.insert(turned.list.begin(), metadata.begin(), metadata.end());
  turned.writeSegments(target);
  target.write(moved.contents().subspan(std::size_t(turned.scanPosition())));
  return true;
} catch (const DataError&) {
  return false;
}

void writeWithOrientationTag(CblFileStream& jpeg, int source, int exifCode, NewFile& target) {
  JpegSegments file(jpeg);
  if (JpegSegment* exif = file.findExif()) {
    setExifOrientation(contentsToChange(file, *exif), exifCode);
  } else if (exifCode != 1) {
    const auto isBehindJfif = [](const JpegSegment& segment) { return segment.marker != JpegMarker::app0; };
    file.list.insert(std::ranges::find_if(file.list, isBehindJfif),
                     {.marker = JpegMarker::app1, .newContents = newExifSegment(exifCode)});
  }
  for (JpegSegment& segment : file.list) {
    if (isXmpSegment(segment)) setXmpOrientation(contentsToChange(file, segment), exifCode);
  }
  file.write(source, target);
}

enum class Turn { blocks, tag };

void writeTurnedJpeg(const std::string& path, int source, int exifCode, Turn turn, NewFile& target) try {
  auto bytes = readFile(path);
  if (!bytes) throw WorkFailed("Die Datei lässt sich nicht lesen.");
  CblMemoryStream jpeg(std::move(*bytes));
  // This refuses a few bytes that claim a picture which would take all memory.
  readJpegMetadata(jpeg);
  if (turn == Turn::blocks && writeTurnedBlocks(jpeg, exifCode, target)) return;
  if (target.tell() != 0) throw DataError("the turned picture can't be written");
  writeWithOrientationTag(jpeg, source, exifCode, target);
} catch (const DataError&) {
  throw WorkFailed("Die Datei ist beschädigt oder kein JPEG-Bild.");
}

Outcome turnJpegFile(const std::string& path, const PreviewOrientation& shown, Turn turn) {
  return attempt([&] {
    const PlainFile source(path);
    if (source.error() != 0) throw WorkFailed(describeSystemError(source.error()));
    const struct stat& before = source.status();
    // The administrator may write every file, but one without any right to write is meant to stay.
    if ((before.st_mode & 0222) == 0) throw WorkFailed("Die Datei ist schreibgeschützt.");
    NewFile file(path);
    if (file.isGood()) writeTurnedJpeg(path, source.descriptor(), exifCodeOfOrientation(shown), turn, file);
    file.takeTime(withNextTime(before));
    // A picture that is still arriving would lose its end, and one that was moved would come back.
    if (file.flush()) requireComplete(source);
    if (struct stat now{}; file.isGood() && (stat(path.c_str(), &now) != 0 || !isSameFileState(now, before)))
      throw WorkFailed("Die Datei wurde währenddessen verändert.");
    if (!file.commit()) throw WorkFailed(describeWriteError(file.error()));
  });
}

}  // namespace

Outcome transformJpegFileLossless(const std::string& path, const PreviewOrientation& shown) {
  return turnJpegFile(path, shown, Turn::blocks);
}

Outcome turnJpegFileByTag(const std::string& path, const PreviewOrientation& shown) {
  return turnJpegFile(path, shown, Turn::tag);
}
