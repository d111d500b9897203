/*
 * Turns a parsed profile into a callable that owns its table or curves and so doesn't need the
 * profile afterwards. Elements are parsed once, before the callable is returned, so unsuitable
 * data shows up here and not at the first colour.
 */
#include "qtdialogs/profiling/icc/profile_evaluation.h"

#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/icc/lut16.h"

namespace {

std::function<double(double)> parseCurveEntry(std::span<const std::byte> element) {
  ByteReader reader = openElement(element, "curv");
  const std::uint32_t count = reader.u32();
  if (count >= 2) return [table = readWords(reader, count)](double x) { return lookupCurve(table, x); };
  // Without entries the curve is the identity. A single entry is the exponent in 256ths: 563 means
  // about 2.2.
  return [gamma = count == 1 ? reader.u16() / 256.0 : 1](double x) { return std::pow(x, gamma); };
}

}  // namespace

std::function<Vector3(const Vector3&)> evaluateProfile(const CblICCProfile& profile) {
  // The table wins even when curves are present as well.
  if (const auto element = profile.findTag("A2B1"); !element.empty()) {
    if (profile.connectionSpace() != "Lab ") throw DataError("the profile's table doesn't give L*a*b*");
    return [table = CblICCLut16Entry(element)](const Vector3& rgb) { return decodeLab(table.evaluate(rgb)); };
  }
  std::array<std::function<double(double)>, 3> curves;
  std::array<Vector3, 3> primaries;
  for (std::size_t i = 0; i < 3; ++i) {
    const std::string channel(1, "rgb"[i]);
    curves[i] = parseCurveEntry(profile.findTag(channel + "TRC"));
    primaries[i] = parseXYZEntry(profile.findTag(channel + "XYZ"));
  }
  return [curves, primaries](const Vector3& rgb) {
    Vector3 xyz{};
    // The curves make the channels linear, so their shares of XYZ can simply be added.
    for (std::size_t i = 0; i < 3; ++i) xyz = xyz + curves[i](rgb[i]) * primaries[i];
    return xyzToLab(xyz);
  };
}
