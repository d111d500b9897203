/*
 * Provides the noise, the shading and the brushes with which the scene is drawn. Every brush goes
 * through `Painting::wash`, which visits the pixels of a rectangle and replaces each with what a
 * callback makes of its spot and its old colour. Box, stroke and oval compute a distance to their
 * edge, positive inside, and `cover` turns it into the share of paint, which keeps edges soft.
 */
#include "firstpicture/painting.h"

#include "imaging/parallel_rows.h"
#include "platform/progress.h"

namespace {

float smoothChance(float x, float y) {
  // Rounding down rather than towards zero keeps the noise continuous below zero: -0.3 lies 0.7
  // into cell -1.
  const int left = int(std::floor(x)), top = int(std::floor(y));
  const float across = fade(0, 1, x - float(left)), down = fade(0, 1, y - float(top));
  const auto along = [&](int row) {
    return chance(left, row) * (1 - across) + chance(left + 1, row) * across;
  };
  return along(top) * (1 - down) + along(top + 1) * down;
}

float length(Spot way) {
  return std::sqrt(way.x * way.x + way.y * way.y);
}

}  // namespace

float chance(int first, int second) {
  // Unsigned arithmetic may wrap here. The added 1 keeps the pair 0, 0 from staying zero through
  // all the mixing.
  std::uint32_t bits = std::uint32_t(first) * 0x9E3779B1U + std::uint32_t(second) * 0x7FEB352DU + 1;
  bits = (bits ^ bits >> 15) * 0x2C1B3C6DU;
  bits = (bits ^ bits >> 13) * 0x297A2D39U;
  // A float holds 24 bits exactly, so the result stays below 1 and callers can scale it to an
  // index or a way.
  return float((bits ^ bits >> 16) >> 8) / (1 << 24);
}

float hills(float x, float y, int octaves) {
  float sum = 0, weights = 0, weight = 1;
  for (int octave = 0; octave < octaves; ++octave) {
    sum += weight * smoothChance(x, y);
    weights += weight;
    weight /= 2;
    x = x * 2.03F + 17.3F;
    y = y * 2.03F + 5.7F;
  }
  // Dividing by the weights keeps the result within 0 to 1 for any number of octaves from 1; with
  // 0 it would be 0 / 0.
  return sum / weights;
}

Paint lit(Paint paint, Spot outwards, float relief) {
  if (relief == 0) return paint;
  const float front = std::sqrt(std::max(0.0F, 1 - outwards.x * outwards.x - outwards.y * outwards.y));
  // Light comes from the upper right and the front, as y grows downwards. A surface that faces the
  // viewer gets 0.5, below the 0.62 where the highlight starts.
  const float light = 0.65F * outwards.x - 0.35F * outwards.y + 0.5F * front;
  const Paint shadow{paint.red * 0.66F, paint.green * 0.58F, paint.blue * 0.64F};
  const Paint body = blend(shadow, paint, fade(-0.55F, 0.6F, light));
  return blend(paint, blend(body, paintOf(0xFFF0D2), 0.25F * fade(0.62F, 0.95F, light)), relief);
}

Paint Painting::at(Spot spot) const {
  const auto scale = float(height_);
  return pixel(std::clamp(int(spot.x * scale), 0, width_ - 1),
               std::clamp(int(spot.y * scale), 0, height_ - 1));
}

// `shade` may run on several threads at once, so it mustn't change shared state. The rectangle is
// cut to the picture, and an empty one paints nothing.
void Painting::wash(Spot from, Spot to, const std::function<Paint(Spot, Paint)>& shade) {
  const auto scale = float(height_);
  const int left = std::max(0, int(from.x * scale)), right = std::min(width_, int(to.x * scale) + 1);
  const int top = std::max(0, int(from.y * scale)), bottom = std::min(height_, int(to.y * scale) + 1);
  const auto washRow = [&](int index) {
    // After a cancellation the remaining rows keep their old colours.
    if (progress_ && progress_->cancelled()) return;
    const int row = top + index;
    for (int column = left; column < right; ++column) {
      Paint& paint = pixels_[std::size_t(row) * width_ + column];
      paint = shade({(float(column) + 0.5F) / scale, (float(row) + 0.5F) / scale}, paint);
    }
  };
  constexpr int worthThreads = 20'000;
  if (bottom > top && (right - left) * (bottom - top) > worthThreads)
    return parallelRows(bottom - top, washRow);
  for (int index = 0; index < bottom - top; ++index) washRow(index);
}

void Painting::box(Spot from, Spot to, Paint paint) {
  wash(from, to, [&](Spot spot, Paint under) {
    return blend(under, paint,
                 cover(std::min({spot.x - from.x, to.x - spot.x, spot.y - from.y, to.y - spot.y})));
  });
}

void Painting::stroke(Spot from, float fromRadius, Spot to, float toRadius, Paint paint, float relief) {
  const float reach = std::max(fromRadius, toRadius) + 1 / float(height_);
  const Spot way = to + from * -1;
  // The lower limit lets a stroke of no length become a dot instead of dividing by zero.
  const float square = std::max(way.x * way.x + way.y * way.y, 1e-12F);
  wash({std::min(from.x, to.x) - reach, std::min(from.y, to.y) - reach},
       {std::max(from.x, to.x) + reach, std::max(from.y, to.y) + reach}, [&](Spot spot, Paint under) {
         const Spot offset = spot + from * -1;
         const float along = std::clamp((offset.x * way.x + offset.y * way.y) / square, 0.0F, 1.0F);
         const Spot aside = offset + way * -along;
         const float radius = fromRadius + (toRadius - fromRadius) * along;
         // A line that is thinner than a pixel becomes paler instead.
         const float share = std::min(cover(radius - length(aside)), 2 * radius * float(height_));
         // A positive share implies a positive radius, so the division is only reached when it is
         // valid.
         return share > 0 ? blend(under, lit(paint, aside * (1 / radius), relief), share) : under;
       });
}

void Painting::oval(Spot centre, Spot radii, float angle, Paint paint, float relief) {
  const float reach = std::max(radii.x, radii.y) + 1 / float(height_);
  const float cosine = std::cos(angle), sine = std::sin(angle);
  wash(centre + Spot{-reach, -reach}, centre + Spot{reach, reach}, [&](Spot spot, Paint under) {
    const Spot offset = spot + centre * -1;
    const Spot unit{(offset.x * cosine + offset.y * sine) / radii.x,
                    (offset.y * cosine - offset.x * sine) / radii.y};
    const float distance = std::max(length(unit), 1e-6F);
    // Dividing by the slope turns the stretched distance back into scene units. With radii 0.2 and
    // 0.1, a spot at 1.1 on the long axis has slope 5 and lies 0.02 outside.
    const float slope = std::max(length({unit.x / radii.x, unit.y / radii.y}) / distance, 1e-6F);
    const float share = cover((1 - distance) / slope);
    // Turned back into picture axes, so the light keeps its direction whatever the angle of the
    // oval.
    const Spot outwards{unit.x * cosine - unit.y * sine, unit.x * sine + unit.y * cosine};
    return share > 0 ? blend(under, lit(paint, outwards, relief), share) : under;
  });
}
