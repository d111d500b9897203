/*
 * Converts between the RGB of a working space and L*a*b*, with 8 or 16 bits. The constructor
 * prepares tables and integer matrices that the conversions share and don't change. RGB bytes go
 * through fixed-point numbers in `curveRun8`, while words are decoded to doubles in `runToLab16`;
 * the way back to bytes leads through `rgbOf`. Pixels are taken in runs of up to 256, and each run
 * is read completely before it is written. Single colours are converted in doubles at the end.
 */
#include "colormanagement/lab/lab_tables.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "colormanagement/lab/lab_curve.h"
#include "colormanagement/pixel_rows.h"
#include "imaging/row_kernel.h"
#include "platform/data_error.h"

namespace {

// 65536 / 4096 = 16, so the upper bits of a 16-bit fraction choose the node and the lowest 4 the
// place between two nodes.
constexpr int tableSteps = 4096;
constexpr int linearTop = 4095;

// L*a*b* takes f(t) of the components: the cube root of t, but a line below the threshold. Times 65536; the
// slopes times 256.
constexpr int threshold = 580, slope = 1993, offset = 9039;
constexpr int inverseThreshold = 13559, inverseSlope = 33;
// These bring lightness to the range of a byte, times 65536. White has 65536 >> 4 = 4096, and 4096
// * 4733 - 2673997 = 16712371, which is 255 after a shift by 16.
constexpr int lightnessScale = 4733, lightnessOffset = 2673997;

// Rounds to the nearest only from zero up; below that the cast cuts towards zero, so -1.8 gives
// -1.
std::int32_t rounded(double value) {
  return std::int32_t(value + 0.5);
}

/// `t` and the entries are times 65536.
std::int32_t interpolate(const std::vector<std::int32_t>& table, std::int32_t t) {
  // `t` must not be negative. 1000 is node 62 with a fraction of 8, halfway to node 63. From 65536
  // on the last entry is used, as there is no next one.
  const int index = t >> 4, fraction = t & 15;
  if (index >= tableSteps) return table[tableSteps];
  return (table[index] * (16 - fraction) + table[index + 1] * fraction + 7) >> 4;
}

std::vector<std::int32_t> powerTable(double exponent) {
  std::vector<std::int32_t> table;
  // There is one entry more than steps, so that 1 itself is a node and the last step has an upper
  // end.
  for (int i = 0; i <= tableSteps; ++i)
    table.push_back(rounded(std::pow(double(i) / tableSteps, exponent) * 65536));
  return table;
}

std::uint8_t toByte(std::int32_t value) {
  return std::uint8_t(std::clamp(value, 0, 255));
}
std::uint16_t toWord(std::int32_t value) {
  return std::uint16_t(std::clamp(value, 0, 65535));
}

/// Linear red, green and blue to a component of XYZ, relative to the white. Exactly 1 for white.
inline double component(const std::int32_t* row, std::int32_t white, double red, double green, double blue) {
  // The row is times 65536, and `white` is the row's sum times `linearTop`; multiplying by
  // `linearTop` here cancels both scales.
  return (red * row[0] + green * row[1] + blue * row[2]) * linearTop / white;
}

constexpr std::size_t longestLabRun = 256;
using WordPlanes = std::array<std::uint16_t*, 3>;

/// How L*a*b* becomes words: L* times `lightnessScale`; a* and b* plus `shift`, times `chromaScale`.
struct LabCoding {
  double lightnessScale, shift, chromaScale;
};

/// Converts up to `longestRun` pixels in place.
BL_ROW_KERNEL void runToLab16(const std::array<std::vector<double>, 3>& decode,
                              const std::array<std::int32_t, 9>& toXyz,
                              const std::array<std::int32_t, 3>& white, LabCoding coding,
                              const WordPlanes& planes, std::size_t count) {
  double linear[3][longestLabRun], f[3][longestLabRun];
  for (std::size_t channel = 0; channel < 3; ++channel) {
    // All three channels are decoded into buffers before any plane is written, since the results
    // replace the samples.
    for (std::size_t i = 0; i < count; ++i) linear[channel][i] = decode[channel][planes[channel][i]];
  }
  for (std::size_t k = 0; k < 3; ++k) {
    for (std::size_t i = 0; i < count; ++i)
      f[k][i] = labCurve(component(&toXyz[3 * k], white[k], linear[0][i], linear[1][i], linear[2][i]));
  }
  for (std::size_t i = 0; i < count; ++i) {
    // The limits keep the product within a word, as the cast below cuts off fractions and would
    // wrap larger values.
    const double lightness = std::min(std::max(116 * f[1][i] - 16, 0.0), 100.0);
    planes[0][i] = std::uint16_t(std::int32_t(lightness * coding.lightnessScale));
  }
  for (std::size_t k = 0; k < 2; ++k) {
    // The first round takes X and Y for a*, the second Y and Z for b*.
    const double range = k == 0 ? 500 : 200;
    for (std::size_t i = 0; i < count; ++i) {
      const double value = std::min(std::max(range * (f[k][i] - f[k + 1][i]), -127.0), 127.0);
      // Without a shift the number can be negative, so it passes through a signed integer: a* of
      // -1 becomes -258 and is stored as 65278.
      planes[k + 1][i] = std::uint16_t(std::int32_t((value + coding.shift) * coding.chromaScale));
    }
  }
}

/// f(Y) as lightness, and the a* and b* of a colour; times 65536.
struct FixedLab {
  std::int32_t lightness, a, b;
};

/// What L*a*b* takes of X, Y and Z of up to `longestRun` pixels; times 65536.
struct CurvedRun {
  std::int32_t f[3][longestLabRun];

  FixedLab operator[](int i) const {
    // Black comes out slightly below zero, at -4585, so users of the lightness have to clamp it.
    // The products fit 32 bits because `f` doesn't exceed 65536.
    return {(f[1][i] >> 4) * lightnessScale - lightnessOffset, 500 * (f[0][i] - f[1][i]),
            200 * (f[1][i] - f[2][i])};
  }
};

/// One step after the other, so that each takes several pixels at once.
BL_ROW_KERNEL CurvedRun curveRun8(const std::array<std::array<std::uint16_t, 256>, 3>& decode,
                                  const std::array<std::int32_t, 9>& toXyz,
                                  const std::array<std::int32_t, 3>& white, const std::int32_t* cubeRoots,
                                  const std::uint8_t* rgb, SamplePlaces places, int count) {
  std::int32_t linear[3][longestLabRun], t[longestLabRun], node[longestLabRun], roots[longestLabRun][2];
  for (int channel = 0; channel < 3; ++channel) {
    for (int i = 0; i < count; ++i) linear[channel][i] = decode[channel][rgb[places(i, channel)]];
  }
  CurvedRun run;
  for (std::size_t k = 0; k < 3; ++k) {
    const std::int32_t* row = &toXyz[3 * k];
    const double scale = 65536.0 / white[k];
    for (int i = 0; i < count; ++i) {
      const std::int32_t sum = linear[0][i] * row[0] + linear[1][i] * row[1] + linear[2][i] * row[2];
      // White gives 65536. The limit holds back rounding and components above white.
      t[i] = std::min(rounded(sum * scale), 65536);
      // The node stops one short of the last, so that its successor exists. For 65536 that is node
      // 4095 with a fraction of 16, which yields exactly the last entry.
      node[i] = std::min(std::max(t[i] >> 4, 0), tableSteps - 1);
    }
    // Copies a node and its successor together; the difference between them is needed next.
    for (int i = 0; i < count; ++i) std::memcpy(roots[i], cubeRoots + node[i], sizeof roots[i]);
    for (int i = 0; i < count; ++i) {
      const std::int32_t fraction = std::max(t[i] - 16 * node[i], 0);
      const std::int32_t root = roots[i][0] + (((roots[i][1] - roots[i][0]) * fraction + 7) >> 4);
      // Near zero the cube root is too steep for the table, so the line takes over. They meet
      // closely: at 580 the line gives 13554 and the cube root about 13556.
      run.f[k][i] = t[i] > threshold ? root : ((slope * t[i]) >> 8) + offset;
    }
  }
  return run;
}

}  // namespace

LabTables::LabTables(const WorkingSpace& space)
    : space_(space), cubes_(powerTable(3)), cubeRoots_(powerTable(1 / 3.0)) {
  const auto matrix = computeWorkingMatrix(space);
  // The negated comparison refuses a gamma of NaN as well.
  if (!matrix || !(space.gamma > 0)) throw DataError("the working space has no usable colours");
  const Matrix3 inverse = *invertMatrix3(*matrix);
  for (std::size_t i = 0; i < matrix->size(); ++i) {
    toXyz_[i] = std::int32_t(std::lround((*matrix)[i] * 65536));
    // The inverse is times 4096 and not 65536; `rgbOf` shifts its sums to suit this scale.
    toRgb_[i] = std::int32_t(std::lround(inverse[i] * 4096));
  }
  for (std::size_t row = 0; row < 3; ++row)
    white_[row] = (toXyz_[3 * row] + toXyz_[3 * row + 1] + toXyz_[3 * row + 2]) * linearTop;

  for (std::size_t channel = 0; channel < 3; ++channel) {
    for (int i = 0; i < 256; ++i)
      decode8_[channel][i] = std::uint16_t(rounded(space.decode(channel, i / 255.0) * linearTop));
    for (int i = 0; i <= linearTop; ++i)
      encode8_[channel][i] = std::uint8_t(rounded(space.encode(channel, double(i) / linearTop) * 255));
    // Channels with the same curve as the first copy its table, which saves 65536 evaluations of
    // the curve.
    if (channel > 0 && space.curves[channel] == space.curves[0]) {
      decode16_[channel] = decode16_[0];
    } else {
      for (int i = 0; i < 65536; ++i) decode16_[channel].push_back(space.decode(channel, i / 65535.0));
    }
  }
}

template <class Sample, class Code>
void LabTables::convertRgb8(ImageView<const std::uint8_t> rgb, ImageView<Sample> lab, SampleLayout layout,
                            const Code& code) const {
  parallelRows(rgb.rows, [&](int y) {
    const SamplePlaces from(rgb, layout), to(lab, layout);
    for (int first = 0; first < rgb.width; first += longestLabRun) {
      const int count = std::min<int>(longestLabRun, rgb.width - first);
      // The pointer already stands at the run's first pixel, so places inside the run count from
      // 0. The run is finished before the output is touched, which allows both views to be the
      // same rows.
      const CurvedRun run =
          curveRun8(decode8_, toXyz_, white_, cubeRoots_.data(), &rgb.row(y)[from(first, 0)], from, count);
      Sample* out = &lab.row(y)[to(first, 0)];
      for (int i = 0; i < count; ++i) {
        const std::array<Sample, 3> samples = code(run[i]);
        for (int channel = 0; channel < 3; ++channel) out[to(i, channel)] = samples[channel];
      }
    }
  });
}

/// It takes L*a*b* with 16 bits.
std::array<std::uint8_t, 3> LabTables::rgbOf(int lightness, int a, int b) const {
  // Reverses the lightness formula of `FixedLab`. White, 65280, gives 65533, close to the 65536
  // that stands for 1.
  const std::int32_t fy = ((lightnessOffset + (lightness << 8)) << 4) / lightnessScale;
  // 256 steps make one unit of a* or b*, and 32768 is neutral. One unit of a* adds 256 * 256 / 500
  // = 131, which is 65536 / 500.
  const std::array f{fy + (a - 32768) * 256 / 500, fy, fy + (32768 - b) * 256 / 200};
  std::array<std::int64_t, 3> xyz;
  for (std::size_t i = 0; i < 3; ++i) {
    // The table is only read above the threshold, so its index can't be negative. Below it the
    // line may give a slightly negative `t`.
    const std::int32_t t =
        f[i] > inverseThreshold ? interpolate(cubes_, f[i]) : (inverseSlope * (f[i] - offset) + 128) >> 8;
    // Dropping 12 bits turns a Y of white into 65520, which the matrix entries, times 4096, and
    // the shift by 16 bring to 4095.
    xyz[i] = (rounded(double(t) * white_[i] / 65536) + 2047) >> 12;
  }
  std::array<std::uint8_t, 3> rgb;
  for (std::size_t i = 0; i < 3; ++i) {
    const std::int64_t sum = xyz[0] * toRgb_[3 * i] + xyz[1] * toRgb_[3 * i + 1] + xyz[2] * toRgb_[3 * i + 2];
    // Colours outside the working space give sums below zero or above the top; clamping keeps the
    // index inside the table. The sums have 64 bits, as large matrix entries could exceed 32.
    rgb[i] = encode8_[i][std::size_t(std::clamp<std::int64_t>((sum + 32767) >> 16, 0, linearTop))];
  }
  return rgb;
}

void LabTables::convertRgb8ToLab8(ImageView<std::uint8_t> rows, bool signedAB) const {
  const auto signedByte = [](std::int32_t value) {
    // Negative values are stored in two's complement, so -1 becomes the byte 255. The limit of
    // -127 keeps the range symmetrical.
    return std::uint8_t(std::clamp((value + 32767) >> 16, -127, 127));
  };
  // Here neutral is 128, and the clamp cuts what lies beyond a byte.
  const auto shiftedByte = [](std::int32_t value) { return toByte((value + (128 << 16) + 32767) >> 16); };
  convertRgb8(rows, rows, SampleLayout::linePlanar, [&](FixedLab color) {
    const auto chroma = [&](std::int32_t value) { return signedAB ? signedByte(value) : shiftedByte(value); };
    return std::array{toByte(color.lightness >> 16), chroma(color.a), chroma(color.b)};
  });
}

void LabTables::convertRgb8ToLab16(ImageView<const std::uint8_t> rgb, ImageView<std::uint16_t> lab,
                                   SampleLayout layout) const {
  convertRgb8(rgb, lab, layout, [](FixedLab color) {
    // One unit of a* is 256 in a word, so 0 becomes 32768 and 1 becomes 33024.
    const auto chroma = [](std::int32_t value) { return toWord((value + (128 << 16) + 127) >> 8); };
    return std::array{toWord(color.lightness >> 8), chroma(color.a), chroma(color.b)};
  });
}

void LabTables::convertRgb16ToLab16(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> lab,
                                    SampleLayout layout) const {
  constexpr LabCoding coding{652.8001, 128, 256};  // so that white is not rounded down
  const SamplePlaces from(rgb, layout), to(lab, layout);
  parallelRows(rgb.rows, [&](int y) {
    const std::uint16_t* in = rgb.row(y).data();
    // `runToLab16` needs separate planes, so each run is gathered from the layout, converted in
    // this buffer and spread out again.
    std::uint16_t *out = lab.row(y).data(), run[3][longestLabRun];
    for (int first = 0; first < rgb.width; first += longestLabRun) {
      const int count = std::min<int>(longestLabRun, rgb.width - first);
      for (int channel = 0; channel < 3; ++channel) {
        for (int i = 0; i < count; ++i) run[channel][i] = in[from(first + i, channel)];
      }
      runToLab16(decode16_, toXyz_, white_, coding, {run[0], run[1], run[2]}, std::size_t(count));
      for (int channel = 0; channel < 3; ++channel) {
        for (int i = 0; i < count; ++i) out[to(first + i, channel)] = run[channel][i];
      }
    }
  });
}

void LabTables::convertLab8ToRgb8(ImageView<const std::uint8_t> lab, ImageView<std::uint8_t> rgb,
                                  SampleLayout layout) const {
  convertPixels(lab, rgb, layout, [&](const auto& in, const auto& out) {
    // A byte is the upper half of a word, so a neutral 128 becomes 32768, as `rgbOf` expects.
    const auto [red, green, blue] = rgbOf(in[0] << 8, in[1] << 8, in[2] << 8);
    out[0] = red, out[1] = green, out[2] = blue;
  });
}

void LabTables::convertLab16ToRgb8(ImageView<const std::uint16_t> lab, ImageView<std::uint8_t> rgb,
                                   SampleLayout layout) const {
  convertPixels(lab, rgb, layout, [&](const auto& in, const auto& out) {
    const auto [red, green, blue] = rgbOf(in[0], in[1], in[2]);
    out[0] = red, out[1] = green, out[2] = blue;
  });
}

void LabTables::convertRgb16ToLab16(ImageView<std::uint16_t> rows, bool signedAB) const {
  // Lightness fills the whole word here, unlike the coding with 652.8001. Signed chroma has its
  // neutral at 0, shifted chroma at about 32767.
  const LabCoding coding{655.35, signedAB ? 0.0 : 127.0, 32767 / 127.0};
  parallelRows(rows.rows, [&](int y) {
    const std::size_t width = std::size_t(rows.width);
    for (std::size_t x = 0; x < width; x += longestLabRun) {
      // The rows are line-planar already, so runs are converted where they lie, without a buffer.
      const WordPlanes planes{&rows.plane(y, 0)[x], &rows.plane(y, 1)[x], &rows.plane(y, 2)[x]};
      runToLab16(decode16_, toXyz_, white_, coding, planes, std::min(longestLabRun, width - x));
    }
  });
}

// Works without the sample tables, so the input isn't rounded to 8 or 16 bits. The result is
// relative to the white, as `labFromXyz` needs it.
Vector3 LabTables::rgbToXyz(const Vector3& rgb) const {
  const double red = space_.decode(0, rgb[0]), green = space_.decode(1, rgb[1]),
               blue = space_.decode(2, rgb[2]);
  return {component(&toXyz_[0], white_[0], red, green, blue),
          component(&toXyz_[3], white_[1], red, green, blue),
          component(&toXyz_[6], white_[2], red, green, blue)};
}

Vector3 LabTables::rgbToLab(const Vector3& rgb) const {
  return labFromXyz(rgbToXyz(rgb));
}

// Expects components already divided by those of the white; (1, 1, 1) gives a lightness of 100
// with no chroma.
Vector3 labFromXyz(const Vector3& xyz) {
  const double fx = labCurve(xyz[0]), fy = labCurve(xyz[1]), fz = labCurve(xyz[2]);
  return {116 * fy - 16, 500 * (fx - fy), 200 * (fy - fz)};
}

// The result is relative to the white. A neutral lightness of 50 has fy = 66 / 116 = 0.569, whose
// cube gives 0.184 for all three.
Vector3 xyzFromLab(const Vector3& lab) {
  const double fy = (lab[0] + 16) / 116;
  return {inverseLabCurve(lab[1] / 500 + fy), inverseLabCurve(fy), inverseLabCurve(fy - lab[2] / 200)};
}
