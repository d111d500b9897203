#pragma once

#include <cmath>
#include <functional>
#include <random>
#include <string>

#include "calibration/barcode.h"
#include "calibration/color_fit.h"
#include "colormanagement/lab/lab_tables.h"
#include "platform/text.h"

// For tests: targets, and a scanner that is known exactly.

/// Hues by row, lightness and chroma by column, within the gamut of photographic paper.
inline It8ReferenceData drawnReference() {
  const auto entryOf = [](const Vector3& lab) {
    const Vector3 xyz = xyzFromLab(lab);
    return It8PatchEntry{true, {xyz[0] * d50White[0] * 100, xyz[1] * 100, xyz[2] * d50White[2] * 100}, lab};
  };
  It8ReferenceData reference{true, true, {}, entryOf({92, 0, 0}), entryOf({4, 0, 0})};
  for (std::size_t column = 0; column < 22; ++column) {
    const double lightness = 22 + 12.5 * double(column / 4),
                 chroma = (5 + lightness / 12) * double(column % 4 + 1);
    for (std::size_t row = 0; row < 12; ++row) {
      const double hue = 0.3 + double(row) * 0.5236 + double(column / 4) * 0.1;
      reference.patches[row][column] = entryOf({lightness, chroma * std::cos(hue), chroma * std::sin(hue)});
    }
    reference.patches[12][column] = entryOf({87 - 3.8 * double(column), 0, 0});
  }
  return reference;
}

inline std::string referenceText(const It8ReferenceData& reference) {
  std::string text = "IT8.7/2\r\nBEGIN_DATA_FORMAT\r\nSAMPLE_ID XYZ_X XYZ_Y XYZ_Z\r\nlab_l LAB_A LAB_B\r\n";
  text += "END_DATA_FORMAT\r\nBEGIN_DATA\r\n# a remark\r\n";
  for (std::size_t row = 0; row < 13; ++row) {
    for (std::size_t column = 0; column < 22; ++column) {
      const It8PatchEntry& patch = reference.patches[row][column];
      if (!patch.isPresent) continue;
      text += (row < 12 ? std::string(1, char('A' + row)) : "GS") + std::to_string(column + 1);
      for (const Vector3& color : {patch.xyz, patch.lab}) {
        for (const double value : color) text.append("\t").append(formatFixedPoint(value, 3));
      }
      text += "\r\n";
    }
  }
  return text + "END_DATA\r\n";
}

/// Its own filters, a little flare, and another gamma in each channel; `xyz` has Y = 100 for white.
inline Vector3 scannerAnswer(const Vector3& xyz) {
  constexpr Matrix3 filters{1.35, -0.15, -0.22, -0.55, 1.45, 0.07, 0.05, -0.1, 1.18};
  constexpr Vector3 gammas{2.1, 2.2, 2.35};
  Vector3 answer = multiplyMatrix3Vector(filters, {xyz[0] / 100, xyz[1] / 100, xyz[2] / 100});
  for (std::size_t i = 0; i < 3; ++i)
    answer[i] = std::pow(std::clamp(answer[i] + 0.002, 0.0, 1.0), 1 / gammas[i]);
  return answer;
}

/// The barcode of the target R151101; `along` runs from 0 to 1.
inline bool isOnBar(double along) {
  double start = 0.03;
  for (const int pattern : {6, 20, 24, 17, 6, 17}) {
    for (int bit = 16; bit != 0; bit /= 2) {
      const double end = start + (pattern & bit ? 0.027 : 0.011);
      if (along >= start && along < end) return true;
      start = end + 0.013;
    }
  }
  return false;
}

/// The sheet of an IT8 target on a white lid, at a place of the target's own.
inline Vector3 it8SheetColor(const It8ReferenceData& reference, DoublePoint place) {
  const auto [x, y] = place;
  if (x < -0.06 || x > 1.06 || y < -0.08 || y > 1.12) return {88, 91, 75};
  if (y > 1.015 && y < 1.07 && x > 0.54 && x < 0.96)
    return isOnBar((x - barcodeStrip.x) / barcodeStrip.width) ? reference.gs23.xyz : reference.gs0.xyz;
  const int column = int(std::floor(x * 24)) - 1, row = int(std::floor(y * 16)) - 1;
  const bool isGreyScale = row == 13 || row == 14;
  if (isGreyScale && (column == -1 || column == 22))
    return column == 22 ? reference.gs23.xyz : reference.gs0.xyz;
  if (column < 0 || column > 21 || row < 0 || (row > 11 && !isGreyScale)) return {19, 20, 16.5};
  return reference.patches[std::size_t(std::min(row, 12))][std::size_t(column)].xyz;
}

/// A picture of 8 x 7 inches with noise; `colorAt` gives the device's values at a place of the target.
inline TargetPicture scanTarget(const Quad& target, const std::function<Vector3(DoublePoint)>& colorAt) {
  TargetPicture picture{Image<std::uint16_t>(630, 720, 3), {0, 0, 8, 7}};
  const auto toTarget = affineFromTriangles({target[0], target[1], target[3]}, {{{0, 0}, {1, 0}, {0, 1}}});
  std::minstd_rand random(7);
  for (int y = 0; y < picture.samples.rows(); ++y) {
    for (int x = 0; x < picture.samples.width(); ++x) {
      const Vector3 color = colorAt(applyAffine2(*toTarget, {(x + 0.5) / 90, (y + 0.5) / 90}));
      for (int channel = 0; channel < 3; ++channel) {
        const double noisy = color[std::size_t(channel)] * 65535 + double(random() % 1025) - 512;
        picture.samples.view().plane(y, channel)[std::size_t(x)] =
            std::uint16_t(std::clamp(noisy, 0.0, 65535.0));
      }
    }
  }
  return picture;
}

inline TargetPicture scanIt8Target(const Quad& target) {
  const It8ReferenceData reference = drawnReference();
  return scanTarget(target,
                    [&](DoublePoint place) { return scannerAnswer(it8SheetColor(reference, place)); });
}

inline Quad targetTurnedBy(double degrees, bool isMirrored = false) {
  return rotateQuadAbout(quadFromRect({1.6, 1.9, 4.8, 3.2}, isMirrored), degreesToRadians(degrees), {4, 3.5});
}
