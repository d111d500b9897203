#include "imagefiles/jpeg/jpeg_transform.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <turbojpeg.h>

#include <memory>

#include "imagefiles/jpeg/jpeg_metadata.h"
#include "platform/files/files.h"

namespace {

static_assert(int(JpegTransform::flipHorizontally) == TJXOP_HFLIP &&
              int(JpegTransform::rotate90) == TJXOP_ROT90 && int(JpegTransform::rotate270) == TJXOP_ROT270);

/// Throws `DataError` for data that would take more memory than they are worth.
void checkSize(std::span<const std::byte> jpeg) {
  CblMemoryStream stream(std::vector<std::byte>(jpeg.begin(), jpeg.end()));
  readJpegMetadata(stream);
}

std::optional<std::vector<std::byte>> transformJpeg(std::span<const std::byte> jpeg, JpegTransform transform,
                                                    int options) try {
  checkSize(jpeg);
  const std::unique_ptr<void, int (*)(tjhandle)> codec(tjInitTransform(), tjDestroy);
  if (!codec) return std::nullopt;
  tjtransform operation{};
  operation.op = int(transform);
  operation.options = TJXOPT_TRIM | options;
  unsigned char* transformed = nullptr;
  unsigned long length = 0;
  tjTransform(codec.get(), reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size(), 1, &transformed,
              &length, &operation, TJFLAG_LIMITSCANS);
  const std::unique_ptr<unsigned char, void (*)(unsigned char*)> owner(transformed, tjFree);
  // The result doesn't tell a picture that is a little damaged from one that wasn't finished.
  const bool finished = length > 2 && transformed[length - 2] == 0xFF && transformed[length - 1] == 0xD9;
  if (!finished) return std::nullopt;
  const auto bytes = std::as_bytes(std::span(transformed, length));
  return std::vector<std::byte>(bytes.begin(), bytes.end());
} catch (const DataError&) {
  return std::nullopt;
}

}  // namespace

bool transformJpegFileLossless(const std::string& path, JpegTransform transform) {
  struct stat before {};
  if (stat(path.c_str(), &before) != 0) return false;
  const auto original = readFile(path);
  if (!original) return false;
  const auto transformed = transformJpeg(*original, transform, 0);
  if (!transformed || !writeFile(path, *transformed)) return false;
  const timespec times[] = {before.st_atim, before.st_mtim};
  utimensat(AT_FDCWD, path.c_str(), times, 0);
  return true;
}

std::optional<std::vector<std::byte>> transformJpegInMemory(std::span<const std::byte> jpeg,
                                                            JpegTransform transform) {
  return transformJpeg(jpeg, transform, TJXOPT_COPYNONE);
}
