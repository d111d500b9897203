#include "colormanagement/transforms/matrix_engine.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <vector>

#include "colormanagement/lcms_handles.h"
#include "imaging/numbers/small_matrix.h"
#include "imaging/row_kernel.h"

namespace {

constexpr int fullLevels = 65536;

/// Values of a tone curve for all 16-bit samples, 0 to 1.
using Linearisation = std::vector<float>;

/// The way back: linear values to samples. Nodes are the floating-point numbers whose mantissa has only
/// `mantissaBits`, so that the shadows, where such curves are steep, get as many as the lights.
class Encoding {
 public:
  static constexpr float smallest = 0x1p-40f;

  explicit Encoding(const Linearisation& curve) {
    const std::uint32_t count = ((std::bit_cast<std::uint32_t>(1.0f) - firstBits) >> stepBits) + 1;
    for (std::uint32_t i = 0; i < count; ++i)
      nodes_.push_back(position(curve, std::bit_cast<float>(firstBits + (i << stepBits))) + 0.5f);
    nodes_.push_back(nodes_.back());
  }

  const float* nodes() const { return nodes_.data(); }

  /// `value` lies between `smallest` and 1.
  static std::uint16_t encode(const float* nodes, float value) {
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(value) - firstBits;
    const auto index = std::int32_t(bits >> stepBits), rest = std::int32_t(bits & ((1U << stepBits) - 1));
    const float low = nodes[index], high = nodes[index + 1];
    return std::uint16_t(std::int32_t(low + float(rest) * (1.0f / (1U << stepBits)) * (high - low)));
  }

 private:
  static constexpr int mantissaBits = 7, stepBits = 23 - mantissaBits;
  static constexpr auto firstBits = std::bit_cast<std::uint32_t>(smallest);

  /// The sample, with its fraction, at which the curve reaches `value`.
  static float position(const Linearisation& curve, float value) {
    if (value >= curve.back()) return fullLevels - 1;
    const auto above = std::lower_bound(curve.begin(), curve.end(), value);
    if (above == curve.begin()) return 0;
    const float low = above[-1], high = *above;
    return float(above - curve.begin()) - (high - value) / (high - low);
  }

  std::vector<float> nodes_;
};

/// Tone curves around a matrix, for profiles that describe a device by its primaries or by its greys.
struct MatrixTransform {
  std::vector<std::shared_ptr<const Linearisation>> linearisation;  ///< for red, green, blue
  struct Output {
    float red, green, blue;
    std::shared_ptr<const Encoding> encoding;
  };
  std::vector<Output> outputs;
};

BL_ROW_KERNEL void convertByMatrix(const MatrixTransform& transform, const TransformEngine::Source& source,
                                   const TransformEngine::Destination& destination, std::size_t count) {
  float linear[3][TransformEngine::longestRun], mixed[TransformEngine::longestRun];
  for (std::size_t channel = 0; channel < 3; ++channel) {
    const float* curve = transform.linearisation[channel]->data();
    for (std::size_t i = 0; i < count; ++i) linear[channel][i] = curve[source[channel][i]];
  }
  for (std::size_t channel = 0; channel < transform.outputs.size(); ++channel) {
    const auto& [red, green, blue, encoding] = transform.outputs[channel];
    for (std::size_t i = 0; i < count; ++i) {
      const float value = red * linear[0][i] + green * linear[1][i] + blue * linear[2][i];
      mixed[i] = std::min(std::max(Encoding::smallest, value), 1.0f);  // so that NaN becomes the smallest
    }
    const float* nodes = encoding->nodes();
    std::uint16_t* out = destination[channel];
    for (std::size_t i = 0; i < count; ++i) out[i] = Encoding::encode(nodes, mixed[i]);
  }
}

class MatrixEngine : public TransformEngine {
 public:
  explicit MatrixEngine(MatrixTransform transform)
      : TransformEngine(3, int(transform.outputs.size())), transform_(std::move(transform)) {}

  void convert(const Source& source, const Destination& destination, std::size_t count) const override {
    convertByMatrix(transform_, source, destination, count);
  }

 private:
  MatrixTransform transform_;
};

Linearisation sampleCurve(const cmsToneCurve& curve) {
  Linearisation values(fullLevels);
  const cmsUInt32Number entries = cmsGetToneCurveEstimatedTableEntries(&curve);
  const cmsUInt16Number* table = cmsGetToneCurveEstimatedTable(&curve);
  const bool isFormula = cmsGetToneCurveParametricType(&curve) != 0;
  float highest = 0;
  for (int i = 0; i < fullLevels; ++i) {
    const double x = double(i) / (fullLevels - 1);
    double value;
    if (isFormula) {
      value = cmsEvalToneCurveFloat(&curve, float(x));
    } else {
      // LittleCMS rounds between the entries, which costs the shadows their finest steps.
      const double place = x * (entries - 1);
      const auto below = cmsUInt32Number(place), above = std::min(below + 1, entries - 1);
      value = (table[below] + (place - below) * (table[above] - table[below])) / 65535;
    }
    // The way back needs a rising curve; a damaged formula may even give NaN.
    values[i] = highest = std::min(std::max(highest, float(value)), 1.0f);
  }
  return values;
}

using Tags = std::span<const cmsTagSignature>;
constexpr std::array colorCurves{cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
constexpr std::array greyCurve{cmsSigGrayTRCTag};
constexpr std::array sourceTables{cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigAToB2Tag,
                                  cmsSigDToB0Tag, cmsSigDToB1Tag, cmsSigDToB2Tag};
constexpr std::array destinationTables{cmsSigBToA0Tag, cmsSigBToA1Tag, cmsSigBToA2Tag,
                                       cmsSigBToD0Tag, cmsSigBToD1Tag, cmsSigBToD2Tag};

using Linearisations = std::vector<std::shared_ptr<const Linearisation>>;

/// One for each tag; nothing when one is missing or doesn't rise.
Linearisations readCurves(cmsHPROFILE profile, Tags tags) {
  Linearisations curves;
  std::vector<std::byte> lastElement;
  for (const cmsTagSignature tag : tags) {
    std::vector<std::byte> element = readProfileElement(profile, tag);
    if (!curves.empty() && element == lastElement) {
      curves.push_back(curves.back());
      continue;
    }
    const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(profile, tag));
    if (curve == nullptr || cmsIsToneCurveDescending(curve) || !cmsIsToneCurveMonotonic(curve)) return {};
    curves.push_back(std::make_shared<const Linearisation>(sampleCurve(*curve)));
    lastElement = std::move(element);
  }
  return curves;
}

/// Tells whether the profile says nothing beyond its primaries and tone curves.
bool isPlain(cmsHPROFILE profile, Tags tables) {
  return cmsIsMatrixShaper(profile) && cmsGetPCS(profile) == cmsSigXYZData &&
         std::ranges::none_of(tables, [&](cmsTagSignature tag) { return cmsIsTag(profile, tag); });
}

/// Linear red, green, blue to XYZ.
std::optional<Matrix3> readMatrix(cmsHPROFILE profile) {
  const std::optional<RgbPrimaries> primaries = readPrimaries(profile);
  return primaries ? std::optional(primaries->toXyz()) : std::nullopt;
}

/// The white that the absolute intent keeps. The eye adapts to a display, whatever its old profile notes.
Vector3 readMediaWhite(cmsHPROFILE profile) {
  const auto* white = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, cmsSigMediaWhitePointTag));
  const bool isOldDisplay =
      cmsGetProfileVersion(profile) < 4 && cmsGetDeviceClass(profile) == cmsSigDisplayClass;
  if (!white || isOldDisplay) white = cmsD50_XYZ();
  return {white->X, white->Y, white->Z};
}

/// Linear source colours to the linear channels of the destination: red, green, blue or the lightness of
/// grey.
std::vector<Vector3> joinMatrices(cmsHPROFILE source, cmsHPROFILE destination, RenderingIntent intent) {
  auto toXyz = readMatrix(source);
  if (!toXyz) return {};
  if (intent == RenderingIntent::absoluteColorimetric) {
    const Vector3 from = readMediaWhite(source), to = readMediaWhite(destination);
    if (std::ranges::min(to) <= 0) return {};
    for (std::size_t i = 0; i < toXyz->size(); ++i) (*toXyz)[i] *= from[i / 3] / to[i / 3];
  }
  const auto row = [](const Matrix3& matrix, int first) {
    return Vector3{matrix[first], matrix[first + 1], matrix[first + 2]};
  };
  if (cmsGetColorSpace(destination) == cmsSigGrayData) return {row(*toXyz, 3)};
  const auto destinationToXyz = readMatrix(destination);
  const auto fromXyz = destinationToXyz ? invertMatrix3(*destinationToXyz) : std::nullopt;
  if (!fromXyz) return {};
  const Matrix3 joined = multiplyMatrix3(*fromXyz, *toXyz);
  return {row(joined, 0), row(joined, 3), row(joined, 6)};
}

}  // namespace

std::unique_ptr<const TransformEngine> makeMatrixEngine(cmsHPROFILE source, cmsHPROFILE destination,
                                                        RenderingIntent intent) {
  if (cmsGetColorSpace(source) != cmsSigRgbData || !isPlain(source, sourceTables) ||
      !isPlain(destination, destinationTables))
    return nullptr;

  const std::vector<Vector3> rows = joinMatrices(source, destination, intent);
  const Linearisations sourceCurves = readCurves(source, colorCurves);
  const Linearisations destinationCurves =
      rows.size() == 1 ? readCurves(destination, greyCurve) : readCurves(destination, colorCurves);
  if (rows.empty() || sourceCurves.empty() || destinationCurves.empty()) return nullptr;

  MatrixTransform transform{sourceCurves, {}};
  for (std::size_t channel = 0; channel < rows.size(); ++channel) {
    const auto& curve = destinationCurves[channel];
    const bool isRepeated = channel > 0 && curve == destinationCurves[channel - 1];
    const auto encoding =
        isRepeated ? transform.outputs.back().encoding : std::make_shared<const Encoding>(*curve);
    const auto [red, green, blue] = rows[channel];
    transform.outputs.push_back({float(red), float(green), float(blue), encoding});
  }
  return std::make_unique<MatrixEngine>(std::move(transform));
}
