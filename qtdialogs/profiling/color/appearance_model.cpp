/*
 * Converts XYZ colours to lightness and two opponent coordinates in the manner of CIECAM02, and
 * back. The constructor works out once what depends on the white, and both directions share it.
 * `toJab` adds flare, adapts, compresses and then derives lightness and chroma; `fromJab` undoes
 * these steps in reverse order. A change to a step, matrix or constant in one direction therefore
 * needs its counterpart in the other.
 */
#include "qtdialogs/profiling/color/appearance_model.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double backgroundLuminance = 0.2, adaptingLuminance = 50, flare = 0.01, surroundImpact = 0.69;
constexpr double radiansPerDegree = std::numbers::pi / 180;

constexpr Matrix3 xyzToSharpened{0.7328, 0.4296, -0.1624, -0.7036, 1.6975, 0.0061, 0.0030, 0.0136, 0.9834};
// The inverse of `xyzToSharpened`. They must change together, or `stimulusOf` no longer undoes
// `responsesTo`.
constexpr Matrix3 sharpenedToXyz{1.096123820835514,   -0.2788690002182872, 0.182745179382773,
                                 0.454369041975359,   0.473533154307412,   0.0720978037172291,
                                 -0.0096276087384294, -0.0056980312161134, 1.0153256399545427};
constexpr Matrix3 sharpenedToCones{0.740979097013531,   0.2180251556757356,  0.0410057473107336,
                                   0.28535329168588,    0.624201574118816,   0.0904451341953042,
                                   -0.0096276087384294, -0.0056980312161134, 1.0153256399545427};
// The inverse of `sharpenedToCones`, under the same condition.
constexpr Matrix3 conesToSharpened{1.5591523979049677, -0.544722679659088, -0.0144453097698588,
                                   -0.714326717636863, 1.8503099728895096, -0.1359761119854705,
                                   0.0107755117023383, 0.0052187662221759, 0.98400561432037};

constexpr Vector3 achromaticWeights{2, 1, 0.05}, sumWeights{1, 1, 1.05};
// The noise is the achromatic sum of black: `compressResponse` gives 0.1 for 0, and the weights
// add up to 3.05, which makes 0.305. Subtracting it gives black an achromatic value of 0.
constexpr double achromaticNoise = 0.305, smallestAchromatic = 2e-5, smallestSum = 1e-8, noChroma = 1e-10;
/// Takes the achromatic sum and the two opponent signals to the responses.
constexpr Matrix3 opponentsToResponses{0.32786885245901637, 0.32145402708481824,  0.2052744119743407,
                                       0.32786885245901637, -0.6350677120456165,  -0.18602993585174626,
                                       0.32786885245901637, -0.15680684248039914, -4.490377761938703};

double compressResponse(double level) {
  const double x = std::pow(std::abs(level), 0.42);
  // The curve approaches 400.1 without reaching it and couldn't be inverted there. From a response
  // of 399.1 on, a straight line continues it without a jump. Negative levels are treated alike,
  // with the change at -396.387.
  if (level >= 0) return x < 10824.87 ? (400.1 * x + 2.713) / (x + 27.13) : (x + 2.713) / 27.13;
  return x < 10756.69231 ? (2.713 - 397.387 * x) / (x + 27.13) : (2.713 - x) / 27.13;
}

double expandResponse(double response) {
  const double rise = std::abs(27.13 * response - 2.713);
  // 0.1 is the response to 0 and so divides the signs. On the straight part the limit makes the
  // divisor 1, which leaves 27.13 * response - 2.713, the inverse of the line.
  if (response >= 0.1) return std::pow(rise / (400.1 - std::min(response, 399.1)), 1 / 0.42);
  return -std::pow(rise / (std::max(response, -396.387) + 397.387), 1 / 0.42);
}

double signedPower(double base, double exponent) {
  // `std::pow` gives NaN for a negative base with a fractional exponent, so the sign is put back
  // afterwards: -4 with 0.5 gives -2.
  return std::copysign(std::pow(std::abs(base), exponent), base);
}

/// The share of the way to white by which a saturated colour looks lighter.
double lightnessGain(double chroma, double hueAngle) {
  // Nothing at a hue angle of 90, the most at 270, where a chroma of 60 gives 0.2. The limit of
  // 0.9 keeps the divisor 1 - gain in `fromJab` at 0.1 or more.
  return std::min(chroma / 300 * std::sin(std::abs((hueAngle - 90) / 2) * radiansPerDegree), 0.9);
}

/// Moves responses away from the two sums of 0 that the model divides by.
Vector3 withUsableSums(Vector3 responses) {
  const double achromatic = vec3Dot(achromaticWeights, responses);
  if (std::abs(achromatic) < smallestAchromatic) {
    // `copysign` gives a sum of exactly 0 a direction as well.
    const double missing = std::copysign(smallestAchromatic, achromatic) - achromatic;
    // 2 * 800 + 400 + 0.05 * 20 = 2001, so the achromatic sum grows by exactly `missing`.
    responses = responses + missing / 2001 * Vector3{800, 400, 20};
  }
  const double sum = vec3Dot(sumWeights, responses);
  if (std::abs(sum) < smallestSum)
    responses = responses + std::copysign(smallestSum, sum) * Vector3{20 / 61.0, 20 / 61.0, 21 / 40.0};
  return responses;
}

}  // namespace

CblAppearanceModel::CblAppearanceModel(const Vector3& white) : flareXyz_(flare / (1 + flare) * white) {
  // An adapting luminance of 50 makes the exponent -1 and the degree about 0.898, so the white is
  // adapted for the most part but not fully.
  const double degree = 1 - std::exp((-adaptingLuminance - 42) / 92) / 3.6;
  const Vector3 sharpenedWhite = multiplyMatrix3Vector(xyzToSharpened, white);
  for (std::size_t i = 0; i < 3; ++i) adaptation_[i] = degree * white[1] / sharpenedWhite[i] + 1 - degree;

  constexpr double luminance = 5 * adaptingLuminance;
  // The background is relative to the white's Y. A Y of 1 gives 0.2 and a lightness power of 0.69
  // * 1.927 = 1.33.
  const double k4 = std::pow(luminance + 1, -4), background = backgroundLuminance / white[1];
  luminanceLevel_ = 0.2 * k4 * luminance + 0.1 * (1 - k4) * (1 - k4) * std::cbrt(luminance);
  induction_ = 0.725 * std::pow(1 / background, 0.2);
  lightnessPower_ = surroundImpact * (1.48 + std::sqrt(background));
  chromaFactor_ = std::pow(1.64 - std::pow(0.29, background), 0.73);
  // Has to come last: `responsesTo` reads the adaptation and the luminance level, and the product
  // needs the induction.
  whiteAchromatic_ = induction_ * (vec3Dot(achromaticWeights, responsesTo(white)) - achromaticNoise);
}

Vector3 CblAppearanceModel::toJab(const Vector3& xyz) const {
  // Mixes in one part of white to a hundred parts of the colour. White itself stays unchanged and
  // so reaches a lightness of exactly 100.
  const Vector3 responses = withUsableSums(responsesTo(1 / (1 + flare) * xyz + flareXyz_));
  const auto [red, green, blue] = responses;
  const double sum = vec3Dot(sumWeights, responses);
  // The chroma below uses the sum without its sign, so a negative sum turns the opponents round
  // here. The first place stays free for the lightness.
  const Vector3 opponents =
      std::copysign(1.0, sum) * Vector3{0, red - 12 * green / 11 + blue / 11, (red + green - 2 * blue) / 9};
  const double strength = chromaOf(opponents), hueAngle = hueAngleOf(opponents);

  const double achromatic = (vec3Dot(achromaticWeights, responses) - achromaticNoise) * induction_;
  const double lightness = signedPower(achromatic / whiteAchromatic_, lightnessPower_);
  const double chroma = std::pow(chromaInduction(hueAngle) * strength / std::abs(sum), 0.9) *
                        std::sqrt(std::abs(lightness)) * chromaFactor_;

  // Stretches the opponents to the length of the chroma and keeps their hue. A grey has no
  // direction to stretch and would divide by almost 0.
  Vector3 jab = strength > noChroma ? chroma / strength * opponents : Vector3{};
  jab[0] = 100 * (lightness + (1 - lightness) * lightnessGain(chroma, hueAngle));
  return jab;
}

Vector3 CblAppearanceModel::fromJab(const Vector3& jab) const {
  // The gain depends on chroma and hue alone, which `jab` still contains, so it can be found
  // again. A lightness of 0.5 with a gain of 0.2 became 60, and (0.6 - 0.2) / 0.8 leads back to
  // 0.5.
  const double chroma = chromaOf(jab), hueAngle = hueAngleOf(jab), gain = lightnessGain(chroma, hueAngle);
  const double lightness = (jab[0] / 100 - gain) / (1 - gain);
  double achromatic =
      signedPower(lightness, 1 / lightnessPower_) * whiteAchromatic_ / induction_ + achromaticNoise;
  // At 0 the strength below would vanish whatever the chroma.
  if (std::abs(achromatic) < smallestAchromatic) achromatic = std::copysign(smallestAchromatic, achromatic);

  const double cosine = std::cos(hueAngle * radiansPerDegree), sine = std::sin(hueAngle * radiansPerDegree);
  // Solves the chroma formula of `toJab` for strength / sum. The lower limit avoids a division by
  // 0 for black.
  const double saturation =
      std::pow(chroma / (std::sqrt(std::max(std::abs(lightness), 1e-8)) * chromaFactor_), 1 / 0.9) /
      chromaInduction(hueAngle);
  // In terms of the opponents a and b, the sum that `toJab` divides by is achromatic - (11 a + 108
  // b) / 23. Put into strength = saturation * sum and solved for the strength, this gives the line
  // below.
  const double strength = achromatic * saturation / (1 + saturation * (11 * cosine + 108 * sine) / 23);
  const Vector3 responses =
      multiplyMatrix3Vector(opponentsToResponses, {achromatic, strength * cosine, strength * sine});
  // Takes the flare out before scaling, the reverse of the mixture in `toJab`.
  return (1 + flare) * (stimulusOf(responses) - flareXyz_);
}

Vector3 CblAppearanceModel::responsesTo(const Vector3& xyz) const {
  Vector3 sharpened = multiplyMatrix3Vector(xyzToSharpened, xyz);
  for (std::size_t i = 0; i < 3; ++i) sharpened[i] *= adaptation_[i];
  Vector3 cones = multiplyMatrix3Vector(sharpenedToCones, sharpened);
  for (double& cone : cones) cone = compressResponse(luminanceLevel_ * cone);
  return cones;
}

Vector3 CblAppearanceModel::stimulusOf(const Vector3& responses) const {
  Vector3 cones = responses;
  for (double& cone : cones) cone = expandResponse(cone) / luminanceLevel_;
  Vector3 sharpened = multiplyMatrix3Vector(conesToSharpened, cones);
  for (std::size_t i = 0; i < 3; ++i) sharpened[i] /= adaptation_[i];
  return multiplyMatrix3Vector(sharpenedToXyz, sharpened);
}

double CblAppearanceModel::chromaInduction(double hueAngle) const {
  // The bracket lies between 2.8 and 4.8 for any hue, so `fromJab` can divide by the result.
  return 12500 / 13.0 * induction_ * (std::cos(hueAngle * radiansPerDegree + 2) + 3.8);
}
