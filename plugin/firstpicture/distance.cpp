/*
 * Paints the far part of the scene from back to front: sky and sun, two mountain ranges, three
 * wooded tongues of land, the lake and a balloon. Spots are measured in picture heights with y
 * growing downwards, while mountains and ground are given as altitudes above `waterLine`. Each
 * layer blends over the pixels already there, so the order of calls in `paintDistance` decides
 * what hides what. The lake must follow everything it reflects, because it takes its colours from
 * the picture painted so far.
 */
#include <array>

#include "firstpicture/lake_scene.h"

namespace {

constexpr float waterLine = 0.56F;
// The disc spans altitudes 0.174 to 0.216. The ranges are painted later, so one that rose that
// high at x 1.13 would cover it.
constexpr Spot sun{1.13F, 0.365F};

float sunDistance(Spot spot) {
  // Height counts 1.25 times, which makes the glow wider than tall: 0.1 above the sun is as far as
  // 0.125 beside it.
  return std::hypot(spot.x - sun.x, (spot.y - sun.y) * 1.25F);
}

Paint clearSky(Spot spot) {
  Paint sky = blend(paintOf(0x2C62AE), paintOf(0x86B6DE), fade(-0.12F, 0.3F, spot.y));
  sky = blend(sky, paintOf(0xF8D3B4), fade(0.17F, 0.5F, spot.y));
  sky = blend(sky, paintOf(0xFFDFA2), 0.95F * std::exp(-sunDistance(spot) * 3.8F));
  return blend(sky, paintOf(0xFFFBEA), 1.5F * std::exp(-sunDistance(spot) * 19));
}

void paintSky(Painting& painting) {
  painting.wash({0, 0}, {sceneWidth, waterLine}, [](Spot spot, Paint) {
    // The clouds lie on a ceiling, so they become small and flat towards the horizon.
    const float depth = 1 / (0.72F - spot.y);
    // The sky ends at y 0.56, which keeps the divisor of `depth` away from zero: it runs from 1.4
    // at the top to 6.25 at the waterline.
    const Spot ceiling{(spot.x - 0.8F) * depth * 1.5F + 31, depth * 4.6F + 3};
    const float cloud = hills(ceiling.x, ceiling.y, 6);
    const float underside = cloud - hills(ceiling.x + 0.05F, ceiling.y + 0.12F, 4);
    const Paint light = blend(paintOf(0xFFF4EC), paintOf(0xFFDDB4), fade(0.05F, 0.35F, spot.y));
    const Paint paint = blend(paintOf(0xC3B3CD), light, 0.65F + underside * 6);
    const float share = fade(0.52F, 0.72F, cloud) * fade(0.02F, 0.2F, sunDistance(spot));
    return blend(clearSky(spot), paint, 0.9F * share);
  });
  painting.oval(sun, {0.021F, 0.021F}, 0, paintOf(0xFFFEF6));
}

/// Sharp crests from 0 to 1.
float crests(float x, float y, int octaves) {
  float sum = 0, weight = 0.5F;
  for (int octave = 0; octave < octaves; ++octave) {
    // Folding the noise at its middle makes the creases: 0.5 gives 1, while 0.3 and 0.7 both give
    // 0.6.
    sum += weight * (1 - std::abs(2 * hills(x, y) - 1));
    weight *= 0.5F;
    x = x * 2.1F + 3.7F;
    y = y * 2.1F + 9.1F;
  }
  return sum;
}

struct Peak {
  float x, height, slope;
};

/// What lies behind it shows through the haze.
struct Range {
  std::array<Peak, 3> peaks;
  Paint shadow, light;
  // `snowLine` is an altitude. `haze` also picks the noise for the skyline, so a new value
  // reshapes the ridge as well.
  float snowLine, haze;
};

void paintRange(Painting& painting, const Range& range) {
  painting.wash({0, 0.12F}, {sceneWidth, waterLine}, [&](Spot spot, Paint under) {
    const auto heightOf = [&](const Peak& peak) {
      return peak.height - peak.slope * std::abs(spot.x - peak.x);
    };
    // The peak whose straight flank is highest at this x sets the outline. At x 0.4 the near range
    // offers 0.146, 0.256 and 0.016, so its middle peak wins.
    const Peak& peak = *std::ranges::max_element(range.peaks, {}, heightOf);
    const float altitude = waterLine - spot.y;
    // The noise lifts the skyline by at most 0.024, so pixels further up can leave before the
    // costly noise is computed.
    if (altitude > heightOf(peak) + 0.04F) return under;
    const float skyline = heightOf(peak) + 0.06F * (crests(spot.x * 9, range.haze * 40, 6) - 0.6F);
    const float share = painting.cover(skyline - altitude);
    if (share == 0) return under;

    // Gullies fan out from each summit; their right sides face the sun.
    float flank = 0;
    for (const Peak& other : range.peaks) {
      const float side = spot.x - other.x + 0.09F * (hills(spot.x * 5, spot.y * 16, 3) - 0.5F);
      // Each summit adds -1 on its left to 1 on its right, weighted by how close its flank comes
      // to the highest one. Where two mountains meet, their values cancel out, so the light
      // changes without a hard seam.
      flank += std::tanh(side * 45) * fade(-0.05F, 0, heightOf(other) - heightOf(peak));
    }
    const Spot rock{spot.x * 13 + 0.6F * hills(spot.x * 7, spot.y * 9, 2), spot.y * 9};
    const float relief = crests(rock.x, rock.y, 5);
    const float sunlit =
        fade(-0.5F, 1.1F, (relief - crests(rock.x + 0.04F, rock.y - 0.02F, 5)) * 13 + flank * 0.5F);
    // Relief moves the snow line: at 0.72 it climbs by 0.02, at 0.52 it drops by 0.02. The far
    // range's line of 0.4 stays out of reach, as its skyline ends near 0.26.
    const float snow = fade(-0.008F, 0.008F, altitude - range.snowLine - 0.2F * (relief - 0.62F));
    Paint paint = blend(blend(range.shadow, range.light, sunlit),
                        blend(paintOf(0xA3B3DA), paintOf(0xFFEDDC), sunlit), snow);
    const Paint air = blend(paintOf(0xB4BFD8), paintOf(0xFFDDAE), 1.3F * std::exp(-sunDistance(spot) * 2.6F));
    // Haze thickens towards the water, from 0.5 to 1 for the far range and from 0.1 to 0.6 for the
    // near one.
    paint = blend(paint, air, range.haze + 0.5F * fade(0.17F, 0, altitude));
    return blend(under, paint, share);
  });
}

void paintFir(Painting& painting, Spot foot, float height, Paint paint, int seed) {
  const float reach = height * 0.2F;
  painting.wash(
      foot + Spot{-reach * 1.4F, -height}, foot + Spot{reach * 1.4F, 0}, [&](Spot spot, Paint under) {
        const float down = 1 - (foot.y - spot.y) / height, aside = (spot.x - foot.x) / reach;
        // Subtracting `aside` makes the boughs hang down outwards. The second coordinate differs
        // for the left and right half, so a tree isn't symmetrical. The value stays below 1.35,
        // within the 1.4 that the washed area allows.
        const float boughs =
            0.45F + 0.9F * hills(down * 24 - std::abs(aside) * 3, float(seed * 2 + (aside > 0)));
        const float share = painting.cover((down * boughs - std::abs(aside)) * reach) * fade(0, 0.04F, down);
        return blend(under, paint * (0.8F + 0.3F * boughs + 0.25F * aside), share);
      });
}

/// A wooded tongue of land that rises from `tip` to `height` at `root`.
void paintForest(Painting& painting, float tip, float root, float height, float treeHeight, Paint paint) {
  const auto ground = [&](float x) { return height * fade(0, 1.15F, (x - tip) / (root - tip)); };
  painting.wash({std::min(tip, root), waterLine - height}, {std::max(tip, root), waterLine},
                [&](Spot spot, Paint under) {
                  return blend(under, paint * 0.8F,
                               painting.cover(ground(spot.x) + 0.003F - waterLine + spot.y));
                });
  const int count = int(std::abs(root - tip) / treeHeight * 70), kind = int(tip * 100);
  for (int tree = 0; tree < count; ++tree) {
    const float way = chance(tree, kind), x = tip + (root - tip) * way;
    // Trees go from the ridge down to the shore, so that nearer ones cover those behind.
    // Reordering this loop would break that.
    const float uphill = 1 - float(tree) / float(count);
    const Paint needles = blend(paint, paintOf(0x8FA04A), 0.4F * chance(tree, 2) * chance(tree, 3));
    paintFir(painting, {x, waterLine - ground(x) * uphill},
             treeHeight * (0.6F + 0.5F * chance(tree, 1)) * (0.25F + 0.75F * fade(0, 0.35F, way)), needles,
             tree);
  }
}

void paintBalloon(Painting& painting, Spot centre, float radius) {
  constexpr std::array cloth{paintOf(0xE23B32), paintOf(0xF58A2A), paintOf(0xFAD23C), paintOf(0x48AE58),
                             paintOf(0x2FB2C8), paintOf(0x3564C4), paintOf(0xC4459A)};
  for (const float side : {-1.0F, 1.0F}) {
    painting.stroke(centre + Spot{0.2F * side, 1.3F} * radius, radius * 0.008F,
                    centre + Spot{0.09F * side, 1.56F} * radius, radius * 0.008F, paintOf(0x3A2C26));
  }
  painting.box(centre + Spot{-0.11F, 1.54F} * radius, centre + Spot{0.11F, 1.72F} * radius,
               paintOf(0x7A5230));
  painting.wash(
      centre + Spot{-1.1F, -1.1F} * radius, centre + Spot{1.1F, 1.34F} * radius, [&](Spot spot, Paint under) {
        const Spot unit = (spot + centre * -1) * (1 / radius);
        const bool isBall = unit.y < 0.62F;
        // Below 0.62 the ball turns into a cone that continues it smoothly: the circle is 0.785
        // wide there and narrows at 0.79, the same numbers as in the cone. The lower limit keeps
        // the root valid above the top and `girth` above zero.
        const float girth =
            isBall ? std::sqrt(std::max(1e-4F, 1 - unit.y * unit.y)) : 0.785F - 0.79F * (unit.y - 0.62F);
        const float depth = isBall ? 1 - std::hypot(unit.x, unit.y) : (girth - std::abs(unit.x)) * 0.78F;
        const float around = std::clamp(unit.x / girth, -1.0F, 1.0F);
        // The arcsine narrows the stripes towards the edges, as on a round body. The middle gives
        // 3.5 and so the fourth colour; 6.99 keeps the index within the seven.
        const float gore = std::clamp(3.5F + std::asin(around) * 2.6F, 0.0F, 6.99F);
        const float seam = 0.86F + 0.14F * std::sqrt(std::abs(std::sin(gore * 3.1416F)));
        const Paint paint = lit(cloth[std::size_t(gore)] * seam, {around * 0.9F, unit.y * 0.4F}, 0.8F);
        return blend(under, paint, painting.cover(depth * radius));
      });
}

void paintWater(Painting& painting) {
  // Reflections come from this copy, since `wash` changes the painting in place and may do so on
  // several threads.
  const Painting above = painting;
  painting.wash({0, waterLine}, {sceneWidth, sceneBottom}, [&](Spot spot, Paint) {
    const float near = std::max(0.0F, spot.y - waterLine), depth = 1 / (near + 0.06F);
    const float wave = hills((spot.x - 0.75F) * depth * 3.5F, depth * 26, 3) - 0.5F;
    // The spot is flipped about the waterline: without a wave, 0.1 below it reads y 0.458. Ripples
    // shift it further the nearer the water is to the viewer.
    const Spot mirrored{spot.x + wave * (0.003F + near * 0.05F),
                        waterLine - 0.002F - near * (1 + wave * 0.2F)};
    const Paint mirror = blend(above.at(mirrored), above.at(mirrored + Spot{0.002F, -0.003F}), 0.5F);
    Paint water = blend(mirror * 0.95F, paintOf(0x17596E), 0.16F + near * 1.25F + wave * near * 0.9F);
    const float path = std::exp(-std::abs(spot.x - sun.x) / (0.015F + near * 0.15F));
    water = blend(water, paintOf(0xFFF0C4), path * fade(-0.05F, 0.25F, wave) * fade(0.4F, 0.15F, near));
    return blend(water, paintOf(0xE6E2DE), 0.4F * fade(0.004F, 0, near));
  });
}

}  // namespace

void paintDistance(Painting& painting) {
  paintSky(painting);
  paintRange(painting, {{{{0.95F, 0.19F, 0.4F}, {1.3F, 0.19F, 0.45F}, {1.5F, 0.24F, 0.6F}}},
                        paintOf(0x6E7CAA),
                        paintOf(0xA496B0),
                        0.4F,
                        0.5F});
  paintRange(painting, {{{{0.2F, 0.27F, 0.62F}, {0.53F, 0.36F, 0.8F}, {0.77F, 0.245F, 0.62F}}},
                        paintOf(0x3F5186),
                        paintOf(0xB08F8C),
                        0.215F,
                        0.1F});
  paintForest(painting, 0.7F, sceneWidth, 0.045F, 0.03F, paintOf(0x62837E));
  paintForest(painting, 1.2F, sceneWidth + 0.02F, 0.05F, 0.085F, paintOf(0x2F5A42));
  paintForest(painting, 0.74F, -0.02F, 0.085F, 0.075F, paintOf(0x27523F));
  paintWater(painting);
  // Painted after the water, so the lake shows no reflection of it.
  paintBalloon(painting, {0.96F, 0.15F}, 0.058F);
}
