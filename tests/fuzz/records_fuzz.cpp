#include <cstdint>
#include <cstdlib>

#include "colorcorrection/stored_mask.h"
#include "film/film_curves.h"
#include "film/film_tables.h"
#include "platform/byte_reader.h"
#include "platform/progress.h"
#include "print/text/text_settings.h"
#include "retouch/clone/clone_replay.h"
#include "settings/frames/frame_check.h"
#include "settings/frames/frame_versions.h"
#include "tonal/curve_presets.h"
#include "tonal/tone_tables.h"

namespace {

using Bytes = std::span<const std::byte>;

/// What was read is written as it was.
template <class Read, class Write>
auto readTwice(Bytes record, Read read, Write write) {
  auto value = read(record);
  if (value && read(write(*value)) != value) std::abort();
  return value;
}

void useMask(Bytes record) {
  readTwice(record, readStoredMaskRecord, storedMaskRecord);
}

void useCloneStrokes(Bytes record) {
  const auto strokes = readTwice(record, parseCloneStrokes, serializeCloneStrokes);
  if (!strokes) return;
  constexpr Rect picture{0, 0, 40, 30};
  static const std::vector<std::uint8_t> samples(40 * 30 * 3);
  Progress progress;
  (void)replayPixelCloningOnImage(rowsOfImage(ImageView(samples.data(), 30, 40, 3), PixelColor::rgb),
                                  *strokes, {{20, 20}, picture, picture, {}}, progress);
}

void useFilm(Bytes record) {
  const auto curves = readTwice(record, readFilmCurveSet, filmCurveSetRecord);
  if (!curves) return;
  std::vector<std::uint16_t> table(256);
  for (const double exposure : {0.0, 0.3, 1.0})
    buildFilmCurve(*curves, exposure, table, {10, 200, 0, 65535}, 0, 2.2);
}

void useCurves(Bytes record) {
  FrameSettings frame;
  if (const auto preset = readCurvePreset(record)) loadCurvePreset(frame, *preset);
  if (importPhotoshopCurves(frame, record)) repairFrame(frame);
  buildGradationTable(0, frame, ToneConditions());
}

/// The name of a font may grow when it becomes UTF-8, and is then cut once.
void useTextPreset(Bytes record) {
  if (const auto preset = readTextPreset(record))
    readTwice(textPresetOf(*preset), readTextPreset, textPresetOf);
}

void useOldFrame(Bytes record) {
  try {
    ByteReader reader(record);
    FrameSettings frame = convertFrameRecordVersion(reader);
    repairFrame(frame);
    const FrameSettings repaired = frame;
    repairFrame(frame);
    if (frame != repaired) std::abort();
  } catch (const DataError&) {
  }
}

}  // namespace

/// Records as they may come with the store of another machine. The first byte tells the kind.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::array uses{useMask, useCloneStrokes, useFilm, useCurves, useTextPreset, useOldFrame};
  if (size > 0 && data[0] < uses.size()) uses[data[0]](std::as_bytes(std::span(data, size).subspan(1)));
  return 0;
}
