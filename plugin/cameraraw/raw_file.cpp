#include "cameraraw/raw_file.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <cstring>
#include <functional>
#include <numeric>
#include <thread>

#include "imagefiles/image_reader.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr int fullScale = 65535;

template <std::size_t size>
std::string textOf(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}

std::optional<BalanceGains> gainsOf(const float (&factors)[4]) {
  const auto isGain = [](double gain) {
    return gain >= RawDevelopmentSettings::lowestGain && gain <= RawDevelopmentSettings::highestGain;
  };
  if (!(factors[1] > 0)) return std::nullopt;
  const BalanceGains gains{double(factors[0]) / factors[1], double(factors[2]) / factors[1]};
  return isGain(gains.red) && isGain(gains.blue) ? std::optional(gains) : std::nullopt;
}

std::optional<Matrix3> matrixOf(const float (&factors)[3][4]) {
  Matrix3 matrix;
  for (std::size_t i = 0; i < matrix.size(); ++i) matrix[i] = factors[i / 3][i % 3];
  const bool isSound = std::ranges::all_of(matrix, [](double factor) { return std::abs(factor) < 100; });
  return isSound && invertMatrix3(matrix) ? std::optional(matrix) : std::nullopt;
}

void check(int result) {
  if (result == LIBRAW_SUCCESS) return;
  if (result == LIBRAW_CANCELLED_BY_CALLBACK) throw ReaderError(ReaderResult::cancelled);
  const bool lacksMemory = result == LIBRAW_UNSUFFICIENT_MEMORY || result == LIBRAW_TOO_BIG;
  throw ReaderError(lacksMemory ? ReaderResult::noMemory : ReaderResult::badData);
}

struct Reporting {
  Progress& progress;
  double share;
  double done = 0;
};

int reportStage(void* context, LibRaw_progress stage, int step, int steps) {
  constexpr double unpacked = 0.3;
  auto& [progress, share, done] = *static_cast<Reporting*>(context);
  const double part = steps > 0 ? double(step) / steps : 0;
  if (stage == LIBRAW_PROGRESS_LOAD_RAW) done = unpacked * part;
  if (stage == LIBRAW_PROGRESS_INTERPOLATE) done = std::max(done, std::lerp(unpacked, 1.0, part));
  return progress.update(std::int64_t(done * share * 1000), 1000);
}

/// How many samples have each of the levels above three quarters of full scale, in 16,384ths.
struct BrightSamples {
  static constexpr int levels = 16384, first = levels * 3 / 4 * 99 / 100;
  std::vector<std::int64_t> counts = std::vector<std::int64_t>(levels + 1 - first);

  BrightSamples& operator+=(const BrightSamples& other) {
    std::ranges::transform(counts, other.counts, counts.begin(), std::plus());
    return *this;
  }

  /// Many sensors clip below the white that their files state; their samples pile up there.
  double whiteLevel(std::int64_t samples) const {
    int highest = levels;
    while (highest > first && counts[highest - first] == 0) --highest;
    if (highest <= levels * 3 / 4) return 1;
    const auto nearHighest = counts.begin() + (int(highest * 0.995) - first);
    const bool pilesUp = std::reduce(nearHighest, counts.end()) * 10'000 > samples;
    return pilesUp ? double(highest) / levels : 1;
  }
};

}  // namespace

int RawFile::Stream::read(void* target, size_t size, size_t count) {
  const int got = LibRaw_bigfile_datastream::read(target, size, count);
  if (got <= 0 && size > 0 && count > 0) ++emptyReads_;
  return got;
}

std::unique_ptr<RawFile> RawFile::open(const std::string& path, Size size) {
  constexpr int cameraColors = 0, leaveUnclipped = 1, ahd = 3;
  std::unique_ptr<RawFile> file(new RawFile);
  libraw_output_params_t& options = file->imgdata.params;
  options.output_color = cameraColors;
  options.output_bps = 16;
  options.gamm[0] = options.gamm[1] = 1;
  options.no_auto_bright = 1;
  options.adjust_maximum_thr = 0;
  options.highlight = leaveUnclipped;
  options.use_camera_wb = 1;  // balanced samples interpolate far better
  options.user_qual = ahd;
  options.half_size = size == Size::half;
  // Its own handlers print. Errors in the data are counted without one.
  file->callbacks = {};
  file->stream_ = std::make_unique<Stream>(path.c_str());
  if (file->open_datastream(file->stream_.get()) != LIBRAW_SUCCESS) return nullptr;
  file->describeCamera();
  options.user_flip = 0;  // only now: the file's own is wanted for the record
  // LibRaw would balance a single colour against three that aren't there, and leave it a few levels.
  if (file->imgdata.idata.colors == 1) options.use_camera_wb = 0;
  if (file->hasFourColors_) {
    constexpr int sRgb = 1, clip = 0;
    options.output_color = sRgb;
    options.highlight = clip;
  }
  return file;
}

void RawFile::describeCamera() {
  constexpr int orientationOfFlip[] = {1, 2, 4, 3, 5, 8, 6, 7};
  const libraw_colordata_t& color = imgdata.color;
  camera_.make = textOf(imgdata.idata.make);
  camera_.model = textOf(imgdata.idata.model);
  camera_.secondModel = textOf(color.model2);
  camera_.iso = std::isfinite(imgdata.other.iso_speed) ? imgdata.other.iso_speed : 0;
  const int flip = imgdata.sizes.flip;
  camera_.orientation = orientationOfFlip[flip == 270 ? 5 : flip == 180 ? 3 : flip == 90 ? 6 : flip & 7];

  const bool hasMatrix = libraw_internal_data.internal_output_params.raw_color == 0;
  hasFourColors_ = imgdata.idata.colors == 4;
  if (imgdata.idata.colors != 3) {
    // They arrive as balanced sRGB, or as grey.
    camera_.hasValidCameraProfile = hasFourColors_ && hasMatrix;
    camera_.hasAsShot = true;
    return;
  }
  if (const auto matrix = matrixOf(color.rgb_cam); matrix && hasMatrix) {
    camera_.hasValidCameraProfile = true;
    camera_.matrix = *matrix;
  }
  const auto asShot = color.as_shot_wb_applied ? BalanceGains() : gainsOf(color.cam_mul);
  camera_.daylight = gainsOf(color.pre_mul).value_or(BalanceGains());
  camera_.asShot = asShot.value_or(BalanceGains());
  camera_.hasAsShot = asShot.has_value();
}

RawCameraRecord RawFile::identify() {
  RawCameraRecord record = camera_;
  if (adjust_sizes_info_only() != LIBRAW_SUCCESS) return record;
  record.width = imgdata.sizes.iwidth;
  record.height = imgdata.sizes.iheight;
  return record;
}

void RawFile::decode(Progress& progress, double share) {
  // Interpolation asks the handler whether to go on; the unpackers only look at a flag.
  Reporting reporting{progress, share};
  set_progress_handler(reportStage, &reporting);
  const std::jthread watcher([&](const std::stop_token& stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any sleeper;
    while (!stop.stop_requested() && !progress.cancelled())
      sleeper.wait_for(lock, stop, std::chrono::milliseconds(50), [] { return false; });
    if (progress.cancelled()) setCancelFlag();
  });
  constexpr int emptyReadsOfSoundFiles = 1;  // RW2 files end within their last block
  const int emptyReads = stream_->emptyReads();
  int result = unpack();
  const bool lacksEnd = stream_->emptyReads() - emptyReads > emptyReadsOfSoundFiles ||
                        (result == LIBRAW_SUCCESS && endsInZeros());
  if (result == LIBRAW_SUCCESS) result = dcraw_process();
  set_progress_handler(nullptr, nullptr);
  check(progress.cancelled() ? LIBRAW_CANCELLED_BY_CALLBACK : result);
  camera_.isDamaged = error_count() > 0 || lacksEnd;
  if (!imgdata.image || decodedWidth() == 0 || decodedHeight() == 0) throw ReaderError(ReaderResult::badData);
}

bool RawFile::endsInZeros() const {
  constexpr int fewestRows = 16;  // a few at the edge are dead in some cameras
  const libraw_image_sizes_t& sizes = imgdata.sizes;
  const std::uint16_t* samples = imgdata.rawdata.raw_image;
  if (!samples || sizes.height < fewestRows) return false;
  const std::size_t pitch = sizes.raw_pitch / sizeof *samples;
  for (int y = sizes.height - fewestRows; y < sizes.height; ++y) {
    const std::span row(samples + std::size_t(sizes.top_margin + y) * pitch + sizes.left_margin, sizes.width);
    if (std::ranges::any_of(row, std::identity())) return false;
  }
  return true;
}

void RawFile::scale_colors_loop(float factors[4]) {
  const bool hasBlack = std::ranges::any_of(std::span(imgdata.color.cblack, 6), std::identity());
  hasBlack ? LibRaw::scale_colors_loop(factors) : scaleOnAllProcessors(factors);
  if (!hasFourColors_) measureWhiteLevel();
}

void RawFile::scaleOnAllProcessors(const float* factors) {
  const std::size_t width = imgdata.sizes.iwidth;
  const std::array scale{factors[0], factors[1], factors[2], factors[3]};
  parallelRows(imgdata.sizes.iheight, [&](int y) {
    for (auto& pixel : std::span(imgdata.image + y * width, width)) {
      for (int channel = 0; channel < 4; ++channel)
        pixel[channel] =
            std::uint16_t(std::min<float>(fullScale, std::max(0.f, pixel[channel] * scale[channel])));
    }
  });
}

void RawFile::measureWhiteLevel() {
  const int width = imgdata.sizes.iwidth, height = imgdata.sizes.iheight;
  std::array<float, 4> toLevel, least;
  for (int channel = 0; channel < 4; ++channel) {
    toLevel[channel] = unbalancing(channel) * BrightSamples::levels / fullScale;
    least[channel] = (BrightSamples::first + 1) / toLevel[channel];
  }
  const auto bright = sumOverRows<BrightSamples>(height, [&](int y, BrightSamples& total) {
    for (const auto& pixel : std::span(imgdata.image + std::size_t(y) * width, width)) {
      for (int channel = 0; channel < 4; ++channel) {
        if (pixel[channel] < least[channel]) continue;
        const float level = std::min<float>(pixel[channel] * toLevel[channel] + 0.5f, BrightSamples::levels);
        ++total.counts[int(level) - BrightSamples::first];
      }
    }
  });
  const int samplesPerPixel = hasMosaic() && !imgdata.params.half_size ? 1 : imgdata.idata.colors;
  camera_.whiteLevel = bright.whiteLevel(std::int64_t(width) * height * samplesPerPixel);
}

void RawFile::convert_to_rgb_loop(float matrix[3][4]) {
  if (hasFourColors_) LibRaw::convert_to_rgb_loop(matrix);
}

float RawFile::unbalancing(int channel) const {
  const float factor = imgdata.color.pre_mul[channel];
  return !hasFourColors_ && factor > 1e-4f && factor <= 1 ? 1 / factor : 1;
}

void RawFile::readPlane(int y, int channel, std::span<std::uint16_t> samples) const {
  if (imgdata.idata.colors < 3) channel = 0;
  const auto* pixels = imgdata.image + std::size_t(std::min(y, decodedHeight() - 1)) * decodedWidth();
  const float factor = unbalancing(channel);
  const std::size_t count = std::min(samples.size(), std::size_t(decodedWidth()));
  for (std::size_t x = 0; x < count; ++x)
    samples[x] = std::uint16_t(std::min<float>(pixels[x][channel] * factor + 0.5f, fullScale));
  std::ranges::fill(samples.subspan(count), samples[count - 1]);
}

const libraw_thumbnail_t* RawFile::unpackThumbnail() {
  return unpack_thumb() == LIBRAW_SUCCESS && imgdata.thumbnail.thumb ? &imgdata.thumbnail : nullptr;
}
