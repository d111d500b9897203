#pragma once

#include <QImage>
#include <array>
#include <cmath>
#include <functional>
#include <random>
#include <string>
#include <unordered_map>

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "imaging/geometry/quad.h"
#include "platform/lengths.h"
#include "qtdialogs/profiling/test_printer.h"
#include "qtdialogs/profiling/ui/target_sheet.h"

/// A sheet of A4 that the simulated printer has printed, on a scanner.
struct SimulatedScan {
  using DeviceColor = std::array<int, 3>;

  /// Gives what the printer was sent for a place, in millimetres from the sheet's top left corner.
  std::function<DeviceColor(double x, double y)> sheet;
  double resolution = 100, degreesAskew = 3;
  DeviceColor lid{250, 250, 250};
  DoublePoint bed{216, 300};  ///< The sheet lies in its middle.
  /// What a scanner without a profile of its own makes of a colour, from 0 to 1.
  std::function<Vector3(const Vector3& xyz)> scanner = {};

  /// Every colour misses the printer's usual one by its own noise.
  static Vector3 printedLab(const DeviceColor& color) {
    std::mt19937 random(unsigned(keyOf(color)));
    std::normal_distribution noise(0.0, 0.3);
    return SimulatedPrinter().print({color[0] / 255.0, color[1] / 255.0, color[2] / 255.0}) +
           Vector3{noise(random), noise(random), noise(random)};
  }

  /// Writes a TIFF file of 48 bits with its profile.
  Outcome write(const std::string& path) const {
    const DoublePoint paper{210, 297};
    const double pixel = millimetresPerInch / resolution, angle = degreesToRadians(degreesAskew);
    const DoublePoint across{std::cos(angle), -std::sin(angle)}, down{std::sin(angle), std::cos(angle)};
    const DoublePoint corner = 0.5 * (paper - bed.x * across - bed.y * down);
    const CblIcmProfile profile = standardProfile(StandardProfile::wideGamut);
    const Matrix3 fromXyz = *invertMatrix3(readProfilePrimaries(profile)->toXyz());

    std::unordered_map<int, Vector3> known;
    const auto scanned = [&](const DeviceColor& color) -> const Vector3& {
      const auto [entry, isNew] = known.try_emplace(keyOf(color));
      if (!isNew) return entry->second;
      const Vector3 xyz = labToXyz(printedLab(color));
      if (scanner) return entry->second = 65535 * scanner(xyz);
      entry->second = multiplyMatrix3Vector(fromXyz, xyz);
      for (double& part : entry->second) part = 65535 * std::pow(std::clamp(part, 0.0, 1.0), 256 / 563.0);
      return entry->second;
    };
    const RowFormat format{int(bed.x / pixel), int(bed.y / pixel), PixelColor::rgb, 16,
                           resolution,         resolution};
    const Rows rows = makeRows(format, [&]<class Sample>(ImageView<Sample> band, int top) {
      for (int y = 0; y < band.rows; ++y) {
        Sample* row = band.row(y).data();
        for (int x = 0; x < band.width; ++x) {
          const DoublePoint place = corner + pixel * (double(x) * across + double(top + y) * down);
          const bool isOnPaper = place.x >= 0 && place.y >= 0 && place.x < paper.x && place.y < paper.y;
          const double* rgb = scanned(isOnPaper ? sheet(place.x, place.y) : lid).data();
          for (int channel = 0; channel < 3; ++channel)
            row[channel * band.width + x] = Sample(int(rgb[channel]));
        }
      }
    });
    OutputMetadata metadata;
    if (!scanner) metadata.profile = profile.readWholeProfile();
    Progress progress;
    return runImageWriter(EblSaveType::tiff, *rows, metadata, {}, path, progress);
  }

 private:
  static int keyOf(const DeviceColor& color) { return color[0] << 16 | color[1] << 8 | color[2]; }
};

/// The target as the wizard paints it on A4, for a scan that needs no print server.
inline std::function<SimulatedScan::DeviceColor(double x, double y)> paintedTarget() {
  constexpr double scale = 2, pixelsPerMillimetre = scale * sheetUnitsPerInch / millimetresPerInch;
  QImage page(int(210 * pixelsPerMillimetre) + 1, int(297 * pixelsPerMillimetre) + 1, QImage::Format_RGB32);
  page.fill(Qt::white);
  QPainter painter(&page);
  painter.scale(scale, scale);
  const QString note = "A long note that someone has written for the archive of the studio";
  targetSheet({"Brightlane", note, note, note, note, note}, {210, 297})(painter, {19, 19, 756, 1085});
  painter.end();
  return [page](double x, double y) {
    const QRgb color = page.pixel(int(x * pixelsPerMillimetre), int(y * pixelsPerMillimetre));
    return SimulatedScan::DeviceColor{qRed(color), qGreen(color), qBlue(color)};
  };
}
