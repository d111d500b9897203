#include <cstdint>

#include "calibration/it8_reference.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"

/// The same bytes are taken for the reference of a target and for a finished calibration.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  for (const TargetKind kind : {TargetKind::it8, TargetKind::wmPro})
    parseIt8Reference({reinterpret_cast<const char*>(data), size}, kind);

  if (!writeFile(getAppDataFolder() + "fuzz.itp", std::as_bytes(std::span(data, size)))) return 0;
  const auto calibration = loadCalibrationFile("fuzz");
  for (int color = 0; calibration && color < 3; ++color)
    greyStepCurvePoints(*calibration, 256, 65535, color, false);
  return 0;
}
