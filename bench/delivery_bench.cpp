// A delivered picture of 6000 x 4000 pixels of 3 x 16 bits on its way into the launcher's file, beside a
// plain copy of that file. The launcher always waits until the data are on the disk; a copy does so only with
// `sync`.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "launcher/tiff_output.h"
#include "platform/files/temporary_file.h"

namespace {

constexpr int width = 6000, height = 4000, planes = 3;

AcquireRecord newRecord() {
  AcquireRecord record{};
  record.imageMode = ImageMode::rgb48;
  record.imageSize = {height, width};
  record.depth = 16;
  record.planes = planes;
  record.hiPlane = planes - 1;
  record.colBytes = 2;
  return record;
}

/// Blocks of a million bytes: whole rows, or columns as a picture that is turned has them.
void writePicture(const std::string& path, bool isTurned) {
  const int blockWidth = isTurned ? 41 : width, blockHeight = isTurned ? height : 27;
  std::vector<std::uint16_t> samples(std::size_t(blockWidth) * blockHeight * planes, 12345);
  AcquireRecord record = newRecord();
  record.data = samples.data();
  TiffOutput output(path, record);
  for (int top = 0; top < height; top += blockHeight) {
    for (int left = 0; left < width; left += blockWidth) {
      record.theRect = rectToShortRect(
          {left, top, std::min(left + blockWidth, width), std::min(top + blockHeight, height)});
      output.writeImageStrips(record);
    }
  }
  output.finish();
  if (output.status() != OutputStatus::good) std::abort();
}

void writeRows(benchmark::State& state) {
  const TemporaryFile file("picture.tif");
  for (auto _ : state) writePicture(file.path(), false);
}

void writeColumns(benchmark::State& state) {
  const TemporaryFile file("picture.tif");
  for (auto _ : state) writePicture(file.path(), true);
}

void copy(benchmark::State& state) {
  const TemporaryFile source("picture.tif"), target("copy.tif");
  writePicture(source.path(), false);
  std::string command = "cp '" + source.path() + "' '" + target.path() + "'";
  if (state.range(0) == 1) command += " && sync '" + target.path() + "'";
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) std::abort();
  }
}

BENCHMARK(copy)->ArgName("sync")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(writeRows)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(writeColumns)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
