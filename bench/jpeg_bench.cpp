// Reads a picture of 24 million pixels from JPEG files, with the program's reader and with libjpeg-turbo
// alone.

#include <benchmark/benchmark.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include <jpeglib.h>

#include "imagefiles/image_files.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "platform/files/temporary_file.h"

namespace {

// Times the decoding of two JPEG files of the same size, one baseline and one progressive, in full
// with the program's reader and with libjpeg, and as a thumbnail. `photo` and `progressivePhoto`
// write their file at the first call and then return the same path. The registrations evaluate
// these calls when a benchmark runs, before its timed loop, so the encoding isn't measured. Each
// round opens the file anew, so opening and reading the header count for every reader.
constexpr int width = 6000, height = 4000, channels = 3;

/// Soft colours with the noise of a camera; the file takes about 8 MB.
std::vector<std::uint8_t> noisyRow(int y) {
  // Kept between calls, so that each row gets other noise.
  static std::uint32_t noise = 1;
  std::vector<std::uint8_t> row(width * channels);
  for (int i = 0; i < width * channels; ++i) {
    noise = noise * 1664525 + 1013904223;
    // The sum stays between 64 and 64 + 127 + 31 = 222, so it fits a byte. At x = 1000 and y =
    // 1000 the three channels are 79, 95 and 110 before the noise.
    row[std::size_t(i)] = std::uint8_t(64 + (i / channels + y * (i % 3)) / 64 % 128 + int(noise >> 27));
  }
  return row;
}

std::string makeFile(bool progressive) {
  // Holds the files until the program ends, since the benchmarks use their paths long after this
  // function has returned.
  static std::vector<TemporaryFile> files;
  files.emplace_back("bench.jpg");
  CblFileStream stream(files.back().path());
  // The mode counts here: "w+b" creates the file and allows writing, which the encoder needs.
  stream.openForReading("w+b");
  JpegEncoderSettings settings;
  settings.width = width;
  settings.height = height;
  settings.quality = 90;
  settings.progressive = progressive;
  const auto encoder = createJpegEncoder(stream, settings);
  for (int y = 0; y < height; ++y) encoder->writeRow(noisyRow(y));
  encoder->finish();
  return files.back().path();
}

const std::string& photo() {
  static const std::string path = makeFile(false);
  return path;
}

const std::string& progressivePhoto() {
  static const std::string path = makeFile(true);
  return path;
}

void ownReader(benchmark::State& state, const std::string& path) {
  constexpr int bandRows = 16;
  std::vector<std::uint8_t> band(std::size_t(width) * channels * bandRows);
  for (auto _ : state) {
    const auto reader = openImageReader(path);
    if (reader->readInfo() != ReaderResult::done || reader->beginReading() != ReaderResult::done) {
      return state.SkipWithError("cannot be read");
    }
    // 4,000 rows make exactly 250 bands of 16. With a height that isn't a multiple of 16, the last
    // band would reach past the picture.
    for (int y = 0; y < height; y += bandRows) {
      reader->readRows(y, 0, ImageView<std::uint8_t>(band.data(), bandRows, width, channels));
    }
  }
}

void libjpeg(benchmark::State& state, const std::string& path) {
  std::vector<std::uint8_t> row(std::size_t(width) * channels);
  JSAMPROW pixels = row.data();
  for (auto _ : state) {
    std::FILE* file = std::fopen(path.c_str(), "rb");
    jpeg_decompress_struct codec;
    jpeg_error_mgr errors;
    // The standard handler ends the program on a fatal error, so no such error has to be handled
    // below.
    codec.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&codec);
    jpeg_stdio_src(&codec, file);
    jpeg_read_header(&codec, TRUE);
    // The output keeps the defaults, which give three samples for each pixel of a colour file, and
    // `row` is sized for that.
    jpeg_start_decompress(&codec);
    while (codec.output_scanline < codec.output_height) jpeg_read_scanlines(&codec, &pixels, 1);
    // Releases the decoder whether or not `jpeg_finish_decompress` was called.
    jpeg_destroy_decompress(&codec);
    std::fclose(file);
  }
}

void thumbnail(benchmark::State& state, const std::string& path) {
  // The target keeps the picture's shape: 256 * 4000 / 6000 is 170.7, rounded to 171.
  Bitmap target(256, 171, 24);
  ImageReaderSettings settings;
  settings.minimumSize = 256;
  for (auto _ : state) {
    const auto reader = openImageReader(path, settings);
    if (reader->readInfo() != ReaderResult::done || !reader->drawThumbnail(target)) {
      return state.SkipWithError("cannot be drawn");
    }
  }
}

BENCHMARK_CAPTURE(ownReader, photo, photo())->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(libjpeg, photo, photo())->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(ownReader, progressive, progressivePhoto())->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(libjpeg, progressive, progressivePhoto())->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(thumbnail, photo, photo())->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(thumbnail, progressive, progressivePhoto())->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
