/*
 * Paints what stands close to the viewer, and the test chart below the scene. Jetty, people, banks
 * and boughs are layered from back to front with the washes, strokes and ovals of `Painting`.
 * Variation comes from `chance` and `hills` with fixed seeds, so the same size gives the same
 * picture again. `paintChart` has to come after `paintForeground`, because its dark ground hides
 * the grass that reaches below `sceneBottom`.
 */
#include <array>
#include <numbers>

#include "firstpicture/lake_scene.h"

namespace {

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

Spot direction(float angle) {
  return {std::cos(angle), std::sin(angle)};
}

void paintJetty(Painting& painting) {
  // The sides of the deck run towards a vanishing point at y 0.5. Half its width is the distance
  // below that times `spread`: 0.165 at the far end, 0.24 at the lower edge of the scene.
  constexpr float middle = 0.72F, end = 0.775F, horizon = 0.5F, spread = 0.6F;
  for (const float side : {-1.0F, 1.0F}) {
    const float x = middle + side * ((end - horizon) * spread + 0.004F);
    painting.stroke({x, end + 0.04F}, 0.008F, {x, end + 0.075F}, 0.006F, paintOf(0x1E4650));
    painting.stroke({x, end - 0.028F}, 0.009F, {x, end + 0.035F}, 0.009F, paintOf(0x80603F), 1);
  }
  // The deck follows the posts, so it covers the parts of them that it overlaps.
  painting.wash({0.4F, end}, {1.05F, sceneBottom}, [&](Spot spot, Paint under) {
    const float near = spot.y - horizon, across = (spot.x - middle) / (near * spread);
    // `across` runs from -1 to 1 between the sides at any depth, so the nine planks narrow with
    // distance.
    const float planks = (across + 1) * 4.5F, plank = std::floor(planks);
    // Dividing by `near` packs the grain closer with distance, and `plank * 7` gives each plank a
    // pattern of its own.
    const float grain = hills(planks * 16, 3 / near + plank * 7, 3);
    Paint wood = blend(paintOf(0x8A6646), paintOf(0xD0A878), 0.35F * chance(int(plank)) + 0.7F * grain);
    wood = blend(paintOf(0x33241C), wood, fade(0.5F, 0.45F, std::abs(planks - plank - 0.5F)));
    const float shadow = fade(0.125F, 0.085F, std::abs(spot.x - middle + (spot.y - end) * 0.9F));
    wood = wood * (1 - 0.42F * shadow * fade(0.89F, 0.8F, spot.y));
    // The deck ends at whichever is nearer, a side or the far edge. The factor 0.5 is `spread`
    // reduced for the slant of the sides, about 0.6 * 0.86.
    return blend(under, wood, painting.cover(std::min((1 - std::abs(across)) * near * 0.5F, spot.y - end)));
  });
}

/// Somebody who sits with the back to us and leans on both hands.
struct Sitter {
  Spot seat;
  float size, lean;
  Paint skin, hair, shirt, trousers;
  bool wearsHat;

  // Turns body units into a spot: y is negative above the seat, and a positive `lean` shifts
  // higher parts to the right. With lean 0.07 and size 0.19, a head at -0.8 moves by about 0.011.
  Spot at(float x, float y) const { return seat + Spot{x - lean * y, y} * size; }
};

void paintTrunk(Painting& painting, const Sitter& person) {
  painting.wash(person.at(-0.4F, -0.75F), person.at(0.4F, 0), [&](Spot spot, Paint under) {
    const float up = (person.seat.y - spot.y) / person.size;
    // Undoes the lean of `Sitter::at`, so that the outline below can be described for an upright
    // body. Both have to change together.
    const float x = (spot.x - person.seat.x) / person.size - person.lean * up;
    // Half the width goes from 0.155 at the seat to 0.125 at the waist and 0.175 at the shoulders;
    // the next line narrows it to 0.042 at the neck.
    const float body = 0.155F - 0.03F * fade(0.08F, 0.24F, up) + 0.05F * fade(0.24F, 0.54F, up);
    const float half = body - 0.133F * fade(0.53F, 0.66F, up);
    const float across = x / std::max(half, 0.06F);
    const float strap = fade(0.028F, 0.016F, std::abs(std::abs(x) - 0.1F));
    // The neckline rises from 0.44 to 0.64 under the straps, which carries the shirt over the
    // shoulders and leaves skin between them.
    const float neckline = 0.44F + 0.2F * strap + 0.035F * fade(0, 0.1F, std::abs(x));
    Paint paint = blend(person.skin, person.shirt * (0.9F + 0.2F * hills(x * 34 + up * 9, up * 5)),
                        painting.cover((neckline - up) * person.size));
    paint = blend(paint, person.trousers, painting.cover((0.11F - up + x * x) * person.size));
    const float depth = std::min(half - std::abs(x), up - 0.25F * x * x * across * across);
    return blend(under, lit(paint, {across * 0.9F, -0.2F}, 1), painting.cover(depth * person.size));
  });
}

void paintSitter(Painting& painting, const Sitter& person) {
  const float size = person.size;
  for (const float side : {-1.0F, 1.0F}) {
    painting.oval(person.at(side * 0.285F, -0.012F), Spot{0.055F, 0.022F} * size, side * 0.3F, person.skin,
                  1);
    painting.stroke(person.at(side * 0.16F, -0.53F), 0.052F * size, person.at(side * 0.258F, -0.03F),
                    0.023F * size, person.skin, 1);
  }
  // The trunk covers the upper ends of the arms, and the head in turn covers the neck and the
  // inner parts of the ears.
  paintTrunk(painting, person);
  const Spot head = person.at(0, -0.8F);
  for (const float side : {-1.0F, 1.0F}) {
    painting.oval(head + Spot{side * 0.088F, 0.025F} * size, Spot{0.016F, 0.027F} * size, 0, person.skin, 1);
  }
  painting.oval(head, Spot{0.092F, 0.108F} * size, person.lean, person.hair, 1);
  for (int lock = 0; lock < 160; ++lock) {
    const float across = chance(lock, 7) * 2 - 1;
    const Paint hair = lit(person.hair * (0.8F + 0.5F * chance(lock, 8)), {across * 0.9F, 0}, 1);
    // Under the hat, long strands fall from the head to the shoulders. Otherwise short curls are
    // strewn over the head.
    if (person.wearsHat) {
      painting.stroke(head + Spot{across * 0.088F, 0} * size, 0.007F * size,
                      person.at(across * 0.07F, -0.52F - 0.07F * chance(lock, 9) - 0.05F * across * across),
                      0.002F * size, hair);
    } else {
      // The root spreads the curls evenly over the disc; without it they would crowd at the
      // centre.
      const Spot curl = direction(chance(lock, 9) * fullTurn) * (0.09F * std::sqrt(std::abs(across)));
      painting.oval(head + Spot{curl.x, curl.y - 0.022F} * size, Spot{0.015F, 0.015F} * size, 0, hair, 1);
    }
  }
  if (!person.wearsHat) return;
  constexpr Paint straw = paintOf(0xEDD09A);
  painting.oval(head + Spot{0, -0.01F} * size, Spot{0.2F, 0.075F} * size, 0.14F, straw, 0.7F);
  painting.oval(head + Spot{0.005F, -0.04F} * size, Spot{0.098F, 0.068F} * size, 0.14F, paintOf(0x2E4F86), 1);
  // The crown is as tall as the blue oval but sits 0.028 higher, so just a strip of blue is left
  // as a hatband.
  painting.oval(head + Spot{0.009F, -0.068F} * size, Spot{0.094F, 0.068F} * size, 0.14F, straw, 1);
}

void paintBlade(Painting& painting, Spot foot, float height, float bend, Paint paint) {
  constexpr int pieces = 5;
  // The bend grows with the square of the way, so a blade leaves the ground upright. It ends at
  // `foot + {bend, -1} * height`, the spot where `paintShore` sets a flower.
  const auto at = [&](float way) { return foot + Spot{bend * way * way, -way} * height; };
  for (int piece = 0; piece < pieces; ++piece) {
    const float from = float(piece) / pieces, to = float(piece + 1) / pieces;
    painting.stroke(at(from), 0.0017F * (1.1F - from), at(to), 0.0017F * (1.1F - to),
                    paint * (0.7F + 0.4F * to));
  }
}

void paintFlower(Painting& painting, Spot centre, float radius, int seed) {
  struct Kind {
    Paint petal, heart;
    int petals;
    float petalWidth;
  };
  constexpr std::array<Kind, 5> kinds{{{paintOf(0xE5382B), paintOf(0x2A1C22), 5, 0.5F},
                                       {paintOf(0xFBF8F0), paintOf(0xF2B822), 13, 0.14F},
                                       {paintOf(0xFBF8F0), paintOf(0xF2B822), 11, 0.16F},
                                       {paintOf(0x5F7FE0), paintOf(0x3B2F86), 8, 0.22F},
                                       {paintOf(0xE873B4), paintOf(0xF8D040), 7, 0.3F}}};
  // `paintShore` passes every 31st blade number as the seed. As 31 leaves 1 when divided by 5, the
  // kinds take turns: 0, 31, 62, 93, 124 give 0 to 4. A multiple of 5 there would repeat one kind.
  const Kind& kind = kinds[std::size_t(seed) % kinds.size()];
  const float tilt = 0.6F + 0.4F * chance(seed, 21);
  for (int petal = 0; petal < kind.petals; ++petal) {
    const Spot way = direction(float(seed) + fullTurn * float(petal) / float(kind.petals));
    // The petals are flattened by `tilt` and turned to match. They reach from 0.05 to 1.05 of the
    // radius, and the heart painted last hides their inner ends.
    painting.oval(centre + Spot{way.x, way.y * tilt} * (radius * 0.55F), Spot{0.5F, kind.petalWidth} * radius,
                  std::atan2(way.y * tilt, way.x), kind.petal, 0.5F);
  }
  painting.oval(centre, Spot{0.24F, 0.24F * tilt} * radius, 0, kind.heart, 1);
}

/// A bank that rises from the lower edge at `tip` to `height` at `root`.
void paintShore(Painting& painting, float tip, float root, float height) {
  const auto ground = [&](float x) { return height * fade(-0.1F, 1, (x - tip) / (root - tip)); };
  painting.wash({std::min(tip, root), sceneBottom - height}, {std::max(tip, root), sceneBottom},
                [&](Spot spot, Paint under) {
                  return blend(under, paintOf(0x14280F),
                               painting.cover(ground(spot.x) - sceneBottom + spot.y));
                });
  constexpr int blades = 1500, bladesPerFlower = 31;
  for (int blade = 0; blade < blades; ++blade) {
    // The root draws blades towards the high end of the bank: a chance of 0.25 lands halfway, and
    // half of them lie beyond 0.71.
    const float x = tip + (root - tip) * std::sqrt(chance(blade, int(tip * 100)));
    const float uphill = 1 - float(blade) / blades;
    // Feet move from just below the top of the bank to 0.03 below the scene, so later blades stand
    // in front of earlier ones.
    const Spot foot{x, sceneBottom + 0.03F - (ground(x) + 0.025F) * uphill};
    const float length = 0.035F + 0.06F * chance(blade, 12), bend = chance(blade, 13) - 0.5F;
    const Paint green =
        blend(paintOf(0x2C6428), paintOf(0xB4CC52), chance(blade, 14) * (0.45F + 0.55F * uphill));
    paintBlade(painting, foot, length, bend, green);
    if (blade % bladesPerFlower != 0) continue;
    paintFlower(painting, foot + Spot{bend, -1} * length, 0.008F + 0.007F * chance(blade, 15), blade);
  }
}

void paintLeaf(Painting& painting, Spot stem, float angle, float length, Paint paint) {
  const Spot way = direction(angle), centre = stem + way * (length / 2);
  const float reach = length * 0.55F;
  painting.wash(centre + Spot{-reach, -reach}, centre + Spot{reach, reach}, [&](Spot spot, Paint under) {
    const Spot offset = (spot + stem * -1) * (1 / length);
    // Turns the offset into the leaf's own axes: `along` is 0 at the stem and 1 at the tip,
    // `aside` is the signed distance from the rib.
    const float along = offset.x * way.x + offset.y * way.y, aside = offset.y * way.x - offset.x * way.y;
    if (along < 0 || along > 1) return under;
    // The width vanishes at both ends and is fuller towards the stem; halfway along, half of it is
    // 0.3 of the length.
    const float half = 1.25F * along * (1 - along) * (1.25F - 0.6F * along);
    const float rib = fade(0.025F, 0.005F, std::abs(aside));
    const float veins = fade(0.8F, 1, std::sin((along - std::abs(aside)) * 42));
    const Paint blade = blend(paint * (aside > 0 ? 1 : 0.84F), paintOf(0xD5E383), 0.4F * rib + 0.14F * veins);
    return blend(under, blade, painting.cover((half - std::abs(aside)) * length));
  });
}

void paintBough(Painting& painting, Spot from, float angle, int joints, int seed) {
  constexpr float jointLength = 0.026F;
  for (int joint = 0; joint < joints; ++joint) {
    const int left = joints - joint;
    const float side = joint % 2 ? 1 : -1;
    const Spot to = from + direction(angle) * jointLength;
    // The end radius equals the start radius of the next joint, so the wood tapers without steps.
    painting.stroke(from, 0.0005F + 0.0003F * float(left), to, 0.0002F + 0.0003F * float(left),
                    paintOf(0x47342A), 1);
    // A side bough is always shorter than its parent, which ends the recursion. With 16 joints,
    // boughs of 6, 5, 4 and 3 joints leave at joints 1, 4, 7 and 10, and none of those is long
    // enough to branch again.
    if (left > 5 && joint % 3 == 1)
      paintBough(painting, to, angle + side * 0.7F, left / 3 + 1, seed * 7 + joint);
    const Paint green = blend(paintOf(0x2A6428), paintOf(0x9CC43E), chance(seed, joint));
    paintLeaf(painting, to, angle + (left > 1 ? side * 0.85F : 0) + 0.25F,
              0.036F + 0.018F * chance(joint, seed), green);
    // Positive angles turn downwards. The mean change is 0.024 per joint, so boughs sag slightly.
    angle += 0.3F * (chance(seed + 1, joint) - 0.42F);
    from = to;
  }
}

}  // namespace

void paintForeground(Painting& painting) {
  paintJetty(painting);
  paintSitter(painting, {{0.775F, 0.8F},
                         0.205F,
                         -0.04F,
                         paintOf(0xA9714E),
                         paintOf(0x33241F),
                         paintOf(0xF4F1E8),
                         paintOf(0x35568C),
                         false});
  paintSitter(painting, {{0.668F, 0.803F},
                         0.19F,
                         0.07F,
                         paintOf(0xF0BE9E),
                         paintOf(0x9A5A2E),
                         paintOf(0xD8403A),
                         paintOf(0xD8403A),
                         true});
  paintShore(painting, 0.5F, -0.02F, 0.11F);
  paintShore(painting, 1.02F, sceneWidth + 0.02F, 0.075F);
  // Boughs start left of the picture, which keeps their cut ends out of sight.
  paintBough(painting, {-0.03F, -0.01F}, 0.1F, 16, 3);
  paintBough(painting, {-0.03F, 0.03F}, 0.45F, 11, 5);
  paintBough(painting, {-0.03F, 0.1F}, 0.75F, 6, 8);
}

void paintChart(Painting& painting) {
  constexpr std::array<std::uint32_t, 12> patches{0xC8372F, 0xE8862E, 0xF0CE3A, 0x4A9A4C, 0x2AA2BC, 0x3552A8,
                                                  0xB8488F, 0xF6D5BF, 0xE6B392, 0xC68E68, 0x94613F, 0x5E3B28};
  constexpr float margin = 0.014F, gap = 0.006F, top = sceneBottom + margin, bottom = 1 - margin;
  // The band is 0.072 high, so patches are squares of that size, 0.078 apart. Twelve of them put
  // the greys at 0.95.
  constexpr float pitch = bottom - top + gap, greysLeft = margin + pitch * patches.size();
  painting.box({-1, sceneBottom}, {sceneWidth + 1, 2}, paintOf(0x242424));
  float left = margin;
  for (const std::uint32_t patch : patches) {
    painting.box({left, top}, {left + pitch - gap, bottom}, paintOf(patch));
    left += pitch;
  }
  painting.wash({greysLeft, top}, {sceneWidth - margin, bottom}, [](Spot spot, Paint) {
    constexpr float steps = 11;
    // The limit just below 1 keeps the last step at 10 of 10, which is white; a full 1 would give
    // 11.
    const float ramp = std::clamp((spot.x - greysLeft) / (sceneWidth - margin - greysLeft), 0.0F, 0.9999F);
    const float grey = spot.y < (top + bottom) / 2 ? std::floor(ramp * steps) / (steps - 1) : ramp;
    return Paint{grey, grey, grey};
  });
}
