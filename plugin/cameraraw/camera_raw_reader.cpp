/*
 * Reads camera raw files by converting each once into a PSD file in a cache and then reading rows
 * from that. Size and profile are known from the identified camera without conversion; the first
 * request for rows starts it if need be. A lock on the raw file keeps threads and programs from
 * converting it at the same time. Thumbnails and metadata can be had without a conversion.
 */
#include "cameraraw/camera_raw_reader.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "cameraraw/quick_development.h"
#include "cameraraw/raw_decoder.h"
#include "colormanagement/profiles/profile_list.h"
#include "imagefiles/picture_print.h"
#include "imagefiles/psd/psd_reader.h"
#include "imaging/image.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/files/raw_cache.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

constexpr int resolution = 300;

/// The turn to convert a file, among all threads and programs: an advisory lock on the file itself. Where
/// there are no locks, it is everybody's turn, which only costs time.
class ConversionTurn {
 public:
  // A lock needs no write access. The descriptor is closed in programs that are started meanwhile,
  // since an inherited one would keep the lock held.
  explicit ConversionTurn(const std::string& path) : file_(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {}
  ~ConversionTurn() {
    // Closing the descriptor also gives up the lock.
    if (file_ >= 0) close(file_);
  }
  // A copy would close the same descriptor a second time.
  ConversionTurn(const ConversionTurn&) = delete;
  ConversionTurn& operator=(const ConversionTurn&) = delete;

  /// It answers false when the user has cancelled.
  bool await(Progress& progress) {
    // The first try comes before the message, so the user sees it only when there is something to
    // wait for.
    if (take()) return true;
    const ProgressLevel level(progress, {.message = stringText(Text::waitingForBackground), .compact = true});
    while (!progress.cancelled() && !take()) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    return !progress.cancelled();
  }

 private:
  // Only a lock held by somebody else means waiting. Other errors, such as the bad descriptor left
  // by a failed open, count as having the turn.
  bool take() { return flock(file_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

  int file_;
};

std::vector<std::byte> readCameraProfile(const RawCameraRecord& camera) {
  const CblIcmProfile profile(joinPath(getColorDirectory(), cameraProfileFileName(camera)));
  return readProfileKind(profile) ? profile.readWholeProfile() : std::vector<std::byte>();
}

}  // namespace

std::string cameraProfileFileName(const RawCameraRecord& camera) {
  std::string name = camera.make + camera.model + (camera.make == "Kodak" ? "" : camera.secondModel);
  // The name comes from the file's contents, so separators are removed to keep it in the color
  // folder, and leading dots to keep it from being hidden: "..A/B" becomes "AB.icc".
  std::erase_if(name, [](char letter) { return letter == '/' || letter == '\\'; });
  return name.erase(0, name.find_first_not_of('.')) + ".icc";
}

RawCache rawCacheAt(const RawCachePlace& place, const RawCameraRecord& camera) {
  const std::string root = usableAlbumRoot(place.albumRoot);
  const RawImageFacts facts{camera.width, camera.height, camera.hasValidCameraProfile};
  return RawCache(
      {.albumRoot = root,
       .maximumSize = std::int64_t(place.megabytes) << 20,
       .identifyRawFile =
           [facts](const std::string& path) {
             RawImageFacts known = facts;
             // The print is added only if the file can be read; otherwise the facts from the
             // camera record stand alone.
             if (const auto print = readPicturePrint(path))
               known.print = hexadecimal(print->front()) + hexadecimal(print->back());
             // The albums folder is looked up once, when the cache object is made, and kept by the
             // function.
             return known;
           },
       .albumName = [albums = createAlbumsFolder(root)](
                        const std::string& folder) { return albumNameOfFolder(albums, folder); }});
}

CameraRawOpener cameraRawOpener(RawCachePlace cache, ImageReaderSettings settings) {
  return [cache = std::move(cache),
          settings = std::move(settings)](const std::string& path) -> std::unique_ptr<CblImageReader> {
    auto camera = identifyRawFile(path);
    // A null reader tells the caller that this isn't a raw file.
    if (!camera) return nullptr;
    auto stream = std::make_shared<CblFileStream>(path);
    stream->openForReading();
    return std::make_unique<CblCameraRawReader>(std::move(stream), settings, std::move(*camera), cache);
  };
}

CblCameraRawReader::CblCameraRawReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings,
                                       RawCameraRecord camera, RawCachePlace cache)
    : CblImageReader(std::move(stream), std::move(settings)),
      camera_(std::move(camera)),
      cache_(std::move(cache)) {}

ImageInfoRecord CblCameraRawReader::parseInfo() {
  ImageInfoRecord info;
  info.width = camera_.width;
  info.height = camera_.height;
  info.xResolution = info.yResolution = resolution;
  info.samplesPerPixel = 3;
  info.bitsPerSample = 16;
  // The converted samples are linear.
  info.gamma = 1;
  setProfileData(readCameraProfile(camera_));
  return info;
}

bool CblCameraRawReader::needsRawConversion() const {
  // Looks at the cache without opening a reader or changing this object, so the answer can differ
  // a moment later if another program converts the file.
  return !converted_ && !readConvertedCamera(rawCacheAt(cache_, camera_).findRawCacheFile(path()), camera_);
}

bool CblCameraRawReader::openConverted() {
  if (converted_) return true;
  const std::string found = rawCacheAt(cache_, camera_).findRawCacheFile(path());
  const auto decoded = readConvertedCamera(found, camera_);
  auto file = std::make_shared<CblFileStream>(found);
  if (!decoded || !file->openForReading()) return false;
  auto reader = std::make_unique<CblPsdReader>(std::move(file), ImageReaderSettings());
  if (reader->readInfo() != ReaderResult::done) return false;
  // The members are set only after each step has succeeded, so a failure leaves the reader as it
  // was and a conversion can follow. The camera now has what the decoder learned.
  camera_ = *decoded;
  converted_ = std::move(reader);
  return true;
}

ReaderResult CblCameraRawReader::convert(Progress& progress, bool mayTrimCache) {
  // A finished conversion is used without waiting for the turn.
  if (openConverted()) return ReaderResult::done;
  ConversionTurn turn(path());
  if (!turn.await(progress)) return ReaderResult::cancelled;
  // Somebody else may have converted the file during the wait, so this second look avoids doing
  // the work again. It also has to come before the deletion, which would otherwise remove a good
  // file.
  if (openConverted()) return ReaderResult::done;

  const RawCache cache = rawCacheAt(cache_, camera_);
  cache.deleteRawCacheFile(path());  // a damaged one
  const RawCache::Entry entry = cache.getRawCacheFile(path(), mayTrimCache);
  if (entry.state != RawCache::State::room) return ReaderResult::diskFull;
  const ProgressLevel level(progress, {.message = stringText(Text::converting), .compact = true});
  const ReaderResult result = convertRawToPsdFile(path(), entry.path, progress);
  // Success counts only if the new file can be opened as well. The turn is held until then, as it
  // ends with the function.
  return result != ReaderResult::done || openConverted() ? result : ReaderResult::badData;
}

// Converts on demand with a progress that nobody watches, so the user can't cancel here. Callers
// who want that should convert first. Failures leave as an exception, as there is no return value
// for them.
void CblCameraRawReader::decodeRows(int firstRow, ImageView<std::uint16_t> lines) {
  Progress unwatched;
  ReaderResult result = convert(unwatched);
  if (result == ReaderResult::done) result = converted_->readRows(firstRow, 0, lines);
  if (result != ReaderResult::done) throw ReaderError(result);
}

bool CblCameraRawReader::drawEmbeddedThumbnail(Bitmap& target) {
  return drawStoredThumbnail(readEmbeddedPicture(path(), std::max(target.width(), target.height())), target);
}

/// Takes about twice as many rows and columns as the target has.
bool CblCameraRawReader::drawThumbnailFromPixels(Bitmap& target) {
  // Without a converted file the raw one is decoded straight into the bitmap, so a thumbnail never
  // starts a conversion.
  if (!openConverted()) return decodeRawIntoBitmap(path(), target);
  // A picture of 6000 by 4000 for a target of 600 by 400 gives a step of 10 / 2 = 5 and thus 1200
  // by 800 samples. For small pictures the step stays at 1.
  const int step =
      std::max(1, std::min(camera_.height / target.height(), camera_.width / target.width()) / 2);
  Image<std::uint16_t> line(1, camera_.width, 3), samples(camera_.height / step, camera_.width / step, 3);
  for (int y = 0; y < samples.rows(); ++y) {
    // Whole rows are read, but only each step-th one, into a single line buffer that is used
    // again.
    decodeRows(y * step, line.view());
    for (int channel = 0; channel < 3; ++channel) {
      const auto from = line.view().plane(0, channel), to = samples.view().plane(y, channel);
      for (std::size_t x = 0; x < to.size(); ++x) to[x] = from[x * std::size_t(step)];
    }
  }
  const Bitmap picture =
      convertBitmapDepth(developRawPreview(camera_, samples.view()), target.bitsPerPixel());
  stretchDibIntoDib(picture, picture.bounds(), target, target.bounds());
  return true;
}

RawMetadata& CblCameraRawReader::metadata() {
  // Made at the first request and then shared by the methods below.
  return metadata_ ? *metadata_ : metadata_.emplace(path());
}

std::unique_ptr<TiffMetadata> CblCameraRawReader::openMetadata() {
  return metadata().openTags();
}

MetadataBlocks CblCameraRawReader::readMetadataBlocks() {
  return metadata().readBlocks();
}

std::vector<std::byte> CblCameraRawReader::readImageResources() {
  return metadata().readBlocks().imageResources;
}
