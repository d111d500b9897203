/*
 * Turns what is known of a scan into numbers for the filter, mostly from tables by scanner and
 * resolution. estimateAutomaticStrength writes the two settings that deriveTuning reads, and both
 * ask decideStrongCrosstalk, so a suggested strength and its tuning rest on the same judgement.
 * alignmentSearchRange stands apart and needs only the scan, since the shift is measured before
 * there are statistics.
 */
#include "retouch/infrared/infrared_tuning.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

constexpr int strongest = 20, usualExtent = 5;

using Numbers = std::initializer_list<int>;

/// Scanners by the numbers that their files carry.
struct Scanners {
  Numbers makers;
  Numbers models = {};  ///< none: all of these makers

  // A maker of 0, for a file that doesn't say, is in none of the lists and so gets the general
  // values.
  bool include(const InfraredScan& scan) const {
    return std::ranges::count(makers, scan.makerId) > 0 &&
           (models.size() == 0 || std::ranges::count(models, scan.modelNumber) > 0);
  }
};

/// The value behind the first limit that `resolution` doesn't pass; there is one more value than limits.
double byResolution(int resolution, Numbers limits, std::initializer_list<double> values) {
  // A resolution equal to a limit still belongs below it: with a first limit of 500, 500 takes the
  // first value and 501 the second. The limits must ascend.
  return values.begin()[std::ranges::lower_bound(limits, resolution) - limits.begin()];
}

double tuneCrosstalkFactor(const InfraredScan& scan) {
  if (Scanners{{21, 68, 85, 86}, {3010}}.include(scan)) return 0.18;
  if (Scanners{{24, 25, 26}, {30, 2000}}.include(scan)) return 0.2;
  if (Scanners{{24, 25, 26}, {40, 4000}}.include(scan)) return 0.22;
  if (Scanners{{24, 25, 26}, {8000}}.include(scan)) return 0.25;
  if (Scanners{{61}, {7503, 7600, 7602}}.include(scan)) return 0.18;
  if (Scanners{{70}, {4000, 4003, 4006, 4008, 4009}}.include(scan)) return 0.07;
  if (Scanners{{70}, {4004}}.include(scan)) return 0.08;
  return 0.12;
}

bool decideStrongCrosstalk(const InfraredScan& scan, const InfraredStatistics& statistics) {
  const double limit = tuneCrosstalkFactor(scan);
  // Without measured factors only Kodachrome counts as strong.
  return scan.isKodachrome ||
         std::ranges::any_of(statistics.crosstalk, [&](double factor) { return std::abs(factor) > limit; });
}

double tuneSpread(int strength, bool hasStrongCrosstalk) {
  // The two highest strengths leave the straight line, which runs from 2.01 at 1 to 10 at 18;
  // strong crosstalk stays at 10.
  if (!hasStrongCrosstalk && strength > 18) return strength == 19 ? 12.5 : 17.5;
  return std::lerp(2.01, 10.0, (std::min(strength, 18) - 1) / 17.0);
}

double tuneContrastFactor(int strength, bool hasStrongCrosstalk) {
  // Two straight lines meet at the knee. Without strong crosstalk, strength 16 lies halfway
  // between 1.25 at 12 and 1.05 at 20, which gives 1.15.
  const int knee = hasStrongCrosstalk ? 16 : 12;
  const double atKnee = hasStrongCrosstalk ? 1.5 : 1.25, atEnd = hasStrongCrosstalk ? 1.4 : 1.05;
  if (strength < knee) return std::lerp(1.75, atKnee, double(strength - 1) / (knee - 1));
  return std::lerp(atKnee, atEnd, double(strength - knee) / (strongest - knee));
}

double tuneRadius(int extent, int resolution, bool hasStrongCrosstalk) {
  constexpr double byExtent[] = {0.5, 0.7, 0.85, 0.925, 1.0, 1.075, 1.15, 1.3, 1.5, 1.75};
  // The extent must be from 1 to 10. At 2400 per inch an extent of 7 gives 5 * 1.15 = 5.75, or
  // 5.03 with strong crosstalk.
  const double radius =
      byResolution(resolution, {500, 1000, 2000, 4000, 10000}, {1, 2, 3.4, 5, 10, 15}) * byExtent[extent - 1];
  return hasStrongCrosstalk && resolution <= 4000 ? radius * 0.875 : radius;
}

double tuneExtraSpread(const InfraredScan& scan) {
  // The 0 also tells estimateAutomaticStrength that the scanner needs no extra step.
  if (!Scanners{{24, 25, 26}, {8000, 9000}}.include(scan)) return 0;
  const double spread =
      byResolution(scan.resolution, {1000, 2000, 3000, 4000, 6000}, {1.5, 1.75, 2.5, 3.5, 5.25, 6});
  return scan.modelNumber == 8000 ? spread * 0.9 : spread;
}

/// Along the scanner's movement, and across it.
Point shiftLimits(const InfraredScan& scan) {
  // The first match wins, so entries with models must stand before the one for all models of their
  // maker.
  if (Scanners{{8}, {501, 600, 4490}}.include(scan)) return {25, 15};
  if (Scanners{{8}}.include(scan)) return {20, 10};
  if (Scanners{{26}}.include(scan)) return {0, 0};
  if (Scanners{{68}, {3006, 3009}}.include(scan)) return {40, 5};
  if (Scanners{{68}}.include(scan)) return {15, 5};
  if (Scanners{{70}}.include(scan)) return {20, 20};
  return {15, 0};
}

}  // namespace

DefectEngineTuning deriveTuning(const DefectRemovalSettings& settings, const InfraredScan& scan,
                                const InfraredStatistics& statistics) {
  // From 1 to 20; the level tolerance falls from 38 to 5 over that range.
  const int strength = settings.infraredThreshold;
  const bool isStrong = decideStrongCrosstalk(scan, statistics);
  // The positive of a negative has much more contrast than the film.
  return {.hasStrongCrosstalk = isStrong,
          .levelTolerance = int(std::lround(38.25 - (strength - 1) * 1.75)),
          .spread = tuneSpread(strength, isStrong) * (scan.isInverted ? 2 : 1),
          .leastDeviation = scan.isInverted ? 3.0 : 6.0,
          .radius = tuneRadius(settings.infraredExtent, scan.resolution, isStrong),
          .contrastFactor = tuneContrastFactor(strength, isStrong),
          .extraSpread = tuneExtraSpread(scan)};
}

void estimateAutomaticStrength(DefectRemovalSettings& settings, const InfraredScan& scan,
                               const InfraredStatistics& statistics) {
  const bool isStrong = decideStrongCrosstalk(scan, statistics), isCoarse = scan.resolution <= 1000;
  // Model 8000 of maker 24 at 4000 per inch starts with 14 and gets 1 for its extra spread. A
  // residue level of 35 is under three of the four steps below, which makes 18, or 16 with strong
  // crosstalk. An unknown level, -1, passes all four.
  int strength = int(byResolution(scan.resolution, {500, 1000, 2000, 4000, 10000}, {6, 8, 12, 14, 15, 16}));
  int mostWithStrongCrosstalk = 16;
  if (Scanners{{21, 68, 85, 86}, {3010}}.include(scan)) {
    mostWithStrongCrosstalk = 17;
    strength += !isCoarse ? 1 : isStrong ? 0 : 3;
  }
  if (isCoarse && Scanners{{24, 25, 26}, {50, 5000, 8000, 9000}}.include(scan)) strength += 4;
  if (tuneExtraSpread(scan) > 0) ++strength;
  // The less the defects stand out, the closer the filter must look.
  for (const int level : {80, 60, 40, 20}) strength += int(statistics.residueLevel) <= level;
  // The cap comes last, as the additions above may go beyond it.
  settings.infraredThreshold = std::min(strength, isStrong ? mostWithStrongCrosstalk : strongest);
  settings.infraredExtent = usualExtent;
}

Point alignmentSearchRange(const InfraredScan& scan) {
  const Point limits = shiftLimits(scan);
  // A point holds columns first, so limits of {25, 15} become {15, 25} when the scanner moved
  // across the rows.
  return scan.isScannedAlongRows ? limits : Point{limits.y, limits.x};
}
