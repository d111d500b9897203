// Reads a picture of 24 million pixels of 3 x 16 bits from TIFF files, with the program's reader and with
// libtiff.

#include <benchmark/benchmark.h>
#include <tiffio.h>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "imagefiles/image_files.h"
#include "platform/files/temporary_file.h"

namespace {

// Compares two ways through the same TIFF files, uncompressed and with LZW. fileWith writes one
// file for each compression on first use, and the benchmarks fetch its path before their loops, so
// the writing is not timed. ownReader goes through the picture in bands of rows, libtiff row by
// row, and thumbnail draws a small picture with the program's reader. Each pass opens the file
// anew.
constexpr int width = 6000, height = 4000, channels = 3, bandRows = 64;

/// A soft picture with some noise in it, like a scan.
void writeFile(const std::string& path, int compression) {
  TIFF* tiff = TIFFOpen(path.c_str(), "w");
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, channels);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 16);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
  // The predictor is a tag of the LZW codec, so it can be set only after the compression.
  if (compression == COMPRESSION_LZW) TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 16);
  std::uint32_t noise = 1;
  std::vector<std::uint16_t> row(width * channels);
  for (int y = 0; y < height; ++y) {
    for (int i = 0; i < width * channels; ++i) {
      // Overflow is wanted here: unsigned arithmetic wraps and keeps the sequence going. It is the
      // same in each run, and so are the files.
      noise = noise * 1664525 + 1013904223;
      // The shift leaves 0 to 63 of noise. The largest sample is 5999 * 8 + 3999 * 4 + 63 = 64051,
      // which still fits into 16 bits.
      row[std::size_t(i)] = std::uint16_t(i / channels * 8 + y * 4 + int(noise >> 26));
    }
    TIFFWriteScanline(tiff, row.data(), std::uint32_t(y));
  }
  TIFFClose(tiff);
}

const std::string& fileWith(int compression) {
  // Entries of a map don't move when others are added, so the returned path stays valid.
  static std::map<int, TemporaryFile> files;
  const auto [file, isNew] = files.try_emplace(compression, "bench.tif");
  if (isNew) writeFile(file->second.path(), compression);
  return file->second.path();
}

void ownReader(benchmark::State& state, int compression) {
  const std::string& path = fileWith(compression);
  std::vector<std::uint16_t> band(std::size_t(width) * channels * bandRows);
  for (auto _ : state) {
    const auto reader = openImageReader(path);
    // The information has to be read before the reading begins, and both before any rows.
    if (reader->readInfo() != ReaderResult::done || reader->beginReading() != ReaderResult::done) {
      return state.SkipWithError("cannot be read");
    }
    for (int y = 0; y < height; y += bandRows) {
      // 4000 rows are 62 bands of 64 and a last one of 32.
      const int rows = std::min(bandRows, height - y);
      reader->readRows(y, 0, ImageView<std::uint16_t>(band.data(), rows, width, channels));
    }
  }
}

void libtiff(benchmark::State& state, int compression) {
  const std::string& path = fileWith(compression);
  std::vector<std::uint16_t> row(std::size_t(width) * channels);
  for (auto _ : state) {
    TIFF* tiff = TIFFOpen(path.c_str(), "r");
    for (int y = 0; y < height; ++y) TIFFReadScanline(tiff, row.data(), std::uint32_t(y));
    TIFFClose(tiff);
  }
}

void thumbnail(benchmark::State& state, int compression) {
  const std::string& path = fileWith(compression);
  // 256 pixels across a 3:2 picture give a height of 170.7, rounded up.
  Bitmap target(256, 171, 32);
  for (auto _ : state) {
    const auto reader = openImageReader(path);
    if (reader->readInfo() != ReaderResult::done || !reader->drawThumbnail(target)) {
      return state.SkipWithError("cannot be drawn");
    }
  }
}

// Real time also counts waiting for the disk and work on other threads, which the CPU time of this
// thread would leave out.
BENCHMARK_CAPTURE(ownReader, plain, COMPRESSION_NONE)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(libtiff, plain, COMPRESSION_NONE)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(ownReader, lzw, COMPRESSION_LZW)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(libtiff, lzw, COMPRESSION_LZW)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(thumbnail, plain, COMPRESSION_NONE)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(thumbnail, lzw, COMPRESSION_LZW)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
