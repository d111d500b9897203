// A picture of 6000 x 4000 pixels of 3 x 16 bits on its way from the source to the output profile, in bands:
// the whole road, then its stages alone. Threads 0 means all.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <vector>

#include "bench/threads.h"
#include "colorcorrection/frame_corrections.h"
#include "colormanagement/color_conversion.h"
#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/parallel_rows.h"
#include "settings/frames/frame_defaults.h"
#include "sharpen/band_sharpener.h"

namespace {

// Measures what each stage of the 16-bit colour path costs, and the path as a whole. `measure`
// fills a band with `readBand`, hands it to the stage and adds up only the time of the stage, band
// after band down the picture. `road` chains conversion, tone tables, corrections, sharpening and
// the output profile; the benchmarks after it run one stage each on the same kind of bands.
// `profileAndSharpen` has a loop of its own, because it works between two whole pictures in
// memory. `road` is registered first, since its memory counter is a peak of the whole process.
constexpr int width = 6000, height = 4000, channels = 3;
constexpr int bandRows = 27;  // a million bytes
constexpr auto planar = SampleLayout::linePlanar;
using Band = ImageView<std::uint16_t>;

/// A new frame with a selective correction that changes every hue.
FrameSettings correctedFrame() {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, false);
  frame.bitDepth = 16;
  frame.colorMode = FrameColorMode::color;
  frame.filterMode = EblFilterMode::unsharpMask;
  ColorLayer& layer = frame.colorLayers.layers[0];
  frame.colorLayers.count = 1;
  layer.enabled = 1;
  layer.kind = SelectiveKind::sixSectors;
  // Sets the values 0, 5, 10 and so on, and leaves the four between them as the defaults have
  // them.
  for (std::size_t i = 0; i < layer.sixSectorValues.size(); i += 5) layer.sixSectorValues[i] = 20;
  return frame;
}

ColorTransform between(StandardProfile source, StandardProfile destination) {
  return {CblIcmProfile(standardProfilePath(source)), CblIcmProfile(standardProfilePath(destination)),
          RenderingIntent::perceptual};
}

/// Smooth colours with some grain.
void readBand(int firstRow, Band band) {
  parallelRows(band.rows, [&](int y) {
    // The seed comes from the row's place in the whole picture, so the samples depend neither on
    // the thread nor on how the picture is cut into bands. Unsigned arithmetic may wrap here
    // without harm.
    std::uint32_t noise = std::uint32_t(firstRow + y + 1) * 2654435761U;
    for (std::uint16_t& sample : band.row(y)) {
      noise = noise * 1664525 + 1013904223;
      // The last row gives 3999 * 15 = 59,985 and the noise at most 4095, together 64,080, so the
      // sum fits in 16 bits.
      sample = std::uint16_t((firstRow + y) * 15 + (noise >> 20));
    }
  });
}

/// Measures `work(firstRow, band)` for the whole picture, without the time that it takes to make it.
template <class Work>
void measure(benchmark::State& state, const Work& work) {
  using Clock = std::chrono::steady_clock;
  // The limit on threads holds as long as this object lives, so it has to stay in scope for the
  // whole run.
  const tbb::global_control threads = chosenThreads(state);
  std::vector<std::uint16_t> samples(std::size_t(bandRows) * width * channels);
  for (auto _ : state) {
    std::chrono::duration<double> time{};
    // 4000 rows make 148 full bands and a last one of 4 rows, which is why a stage must go by
    // `band.rows` and not by `bandRows`.
    for (int y = 0; y < height; y += bandRows) {
      const Band band(samples.data(), std::min(bandRows, height - y), width, channels);
      readBand(y, band);
      // The clock starts after `readBand`, which also overwrites what the stage left in the shared
      // buffer.
      const auto start = Clock::now();
      work(y, band);
      time += Clock::now() - start;
    }
    // Counts only for benchmarks registered with UseManualTime, so each user of `measure` needs
    // that below.
    state.SetIterationTime(time.count());
  }
  countPixels(state, double(width) * height);
}

void road(benchmark::State& state) {
  const FrameSettings frame = correctedFrame();
  ColorConversionSettings settings;
  settings.transform = between(StandardProfile::adobeRgb, StandardProfile::sRgb);
  const ColorConversion conversion(frame, settings);
  const FrameCorrections corrections(frame, {}, false);
  const SharpenSettings sharpening(frame, false);
  const ColorTransform output = between(StandardProfile::sRgb, StandardProfile::wideGamut);
  BandSharpener<std::uint16_t> sharpener(sharpening, width, BandColor::rgb);
  // The sharpener can hand out more rows than it was just given, as it holds some back until their
  // neighbours below arrive. The margin leaves room for them.
  const int room = bandRows + sharpening.margin();
  std::vector<std::uint16_t> finished(std::size_t(room) * width * channels);
  measure(state, [&](int y, Band band) {
    conversion.convertColorRows16(band);
    conversion.applyToneTables<std::uint16_t>(band, band);
    corrections.applyBeforeSharpening(band, planar);
    // The sharpener carries rows from band to band. A new one at the top of the picture keeps the
    // end of the last pass out of the start of this one.
    if (y == 0) sharpener = BandSharpener<std::uint16_t>(sharpening, width, BandColor::rgb);
    const Band sharp(finished.data(), room, width, channels);
    // `sharpenBand` returns how many rows are finished, and only those go on. The last argument is
    // true for the final band alone (3996 + 4 == 4000), when no further rows will come.
    const Band done = sharp.band(0, sharpener.sharpenBand(band, sharp, y + band.rows == height));
    corrections.applyAfterSharpening(done, planar, {0, y});
    output.convert(done, planar);
  });
  rusage usage;
  // Linux gives the peak in kilobytes, hence the division by 1024. It never falls again while the
  // process lives.
  getrusage(RUSAGE_SELF, &usage);
  state.counters["MB"] = double(usage.ru_maxrss) / 1024;  // so this comes first
}

void profile(benchmark::State& state) {
  const ColorTransform transform = between(StandardProfile::adobeRgb, StandardProfile::sRgb);
  measure(state, [&](int, Band band) { transform.convert(band, planar); });
}

void toneTables(benchmark::State& state) {
  const ColorConversionSettings plain;
  const ColorConversion conversion(correctedFrame(), plain);
  measure(state, [&](int, Band band) { conversion.applyToneTables<std::uint16_t>(band, band); });
}

void unsharpMask(benchmark::State& state) {
  const SharpenSettings sharpening(correctedFrame(), false);
  const int room = bandRows + sharpening.margin();
  std::vector<std::uint16_t> finished(std::size_t(room) * width * channels);
  BandSharpener<std::uint16_t> sharpener(sharpening, width, BandColor::rgb);
  measure(state, [&](int, Band band) {
    // No band is announced as the last, so the passes join into one endless picture and the
    // sharpener need not be renewed.
    sharpener.sharpenBand(band, {finished.data(), room, width, channels}, false);
  });
}

void sixSectors(benchmark::State& state) {
  const FrameCorrections corrections(correctedFrame(), {}, false);
  measure(state, [&](int y, Band band) { corrections.applyAfterSharpening(band, planar, {0, y}); });
}

void lab(benchmark::State& state) {
  const LabTables tables{WorkingSpace{}};
  measure(state, [&](int, Band band) { tables.convertRgb16ToLab16(band, false); });
}

/// Goes from one whole picture in memory to another, as `compare_with_vips` has it from libvips.
void profileAndSharpen(benchmark::State& state, bool sharpen) {
  const tbb::global_control threads = chosenThreads(state);
  const ColorTransform transform = between(StandardProfile::adobeRgb, StandardProfile::sRgb);
  const SharpenSettings sharpening(correctedFrame(), false);
  // Each of the two pictures takes 4000 * 6000 * 3 * 2 = 144 million bytes. They are allocated and
  // filled before the loop, so real time can be used without subtracting anything.
  std::vector<std::uint16_t> source(std::size_t(height) * width * channels), result(source.size());
  std::vector<std::uint16_t> samples(std::size_t(bandRows) * width * channels);
  const Band from(source.data(), height, width, channels), to(result.data(), height, width, channels);
  readBand(0, from);
  for (auto _ : state) {
    BandSharpener<std::uint16_t> sharpener(sharpening, width, BandColor::rgb);
    int done = 0;
    for (int y = 0; y < height; y += bandRows) {
      const int rows = std::min(bandRows, height - y);
      // Without sharpening, the rows go straight to their place in the result and need no band
      // between.
      if (!sharpen) {
        transform.convert<std::uint16_t>(from.band(y, rows), to.band(y, rows), planar);
        continue;
      }
      const Band band(samples.data(), rows, width, channels);
      // Converts into a separate band, because the source must stay as it is for the next pass.
      transform.convert<std::uint16_t>(from.band(y, rows), band, planar);
      // The finished rows lag behind the rows read, so `done` and not `y` says where the next ones
      // go. The target is all the room that is left, and the last band fills it up.
      done += sharpener.sharpenBand(band, to.band(done, height - done), y + rows == height);
    }
  }
}

// Takes the pointer that a BENCHMARK macro returns, so that further settings can be chained after
// it. Each benchmark runs with one thread and then with all.
#define BL_BENCH(function) function->ArgName("threads")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond)

BL_BENCH(BENCHMARK(road))->UseManualTime();
BL_BENCH(BENCHMARK(profile))->UseManualTime();
BL_BENCH(BENCHMARK(toneTables))->UseManualTime();
BL_BENCH(BENCHMARK(unsharpMask))->UseManualTime();
BL_BENCH(BENCHMARK(sixSectors))->UseManualTime();
BL_BENCH(BENCHMARK(lab))->UseManualTime();
// Wall time is needed here: by default the library goes by the processor time of the main thread,
// which misses the work of the others.
BL_BENCH(BENCHMARK_CAPTURE(profileAndSharpen, profile_only, false))->UseRealTime();
BL_BENCH(BENCHMARK_CAPTURE(profileAndSharpen, both, true))->UseRealTime();

}  // namespace
