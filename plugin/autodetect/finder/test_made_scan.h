/*
 * Builds a whole synthetic scan in one constructor and keeps a list of what was laid, so that
 * frames found in the bitmap can be compared with the truth. Layers go on from bottom to top:
 * background, page, prints or film, then dust and noise, and a later layer hides an earlier one.
 * Laying a print or a film picture also records its box in `pictures`, against which the two
 * checks measure frames. Each random choice draws from the one generator of TestScan, so an added
 * or moved draw changes everything after it for the same seed.
 */
#pragma once

#include <numbers>
#include <vector>

#include "autodetect/finder/test_scans.h"

/// For tests and benchmarks: a scan of prints or of film strips, made from a seed and some photographs.
/// Without photographs it shows patterns.
class MadeScan : public TestScan {
 public:
  // The order has to match `kindNames`, and the number of a kind also goes into the seed.
  enum class Kind { lid, page, patternedPage, openAlbum, touching, strips, albumOnDark };
  static constexpr std::array kindNames{
      "on a lid", "on a page", "on a patterned page",           "in an open album",
      "touching", "strips",    "in an album beside a dark band"};

  /// An A4 bed with two million pixels.
  static constexpr int width = 1680, height = 1190;
  // Pixels per millimetre of the bed, about 5.66. It differs from `pixelsPerMm` of the base class,
  // which stands for 100 ppi.
  static constexpr double mm = width / 297.0;

  // `box` is the image itself without its white border. All lengths are in pixels.
  struct Picture {
    TurnedBox box;
    double border = 0;   ///< A frame may take it in, on all sides.
    double covered = 0;  ///< A neighbour lies on its right side so deeply, and a frame may end there.
  };

  // The kind is added to the multiplied seed so that the same seed gives each kind its own
  // sequence: seed 2 starts a page with 15839 and an open album with 15841.
  MadeScan(Kind kind, unsigned seed, const std::vector<Bitmap>& photographs)
      : TestScan(width, height, {}, seed * 7919 + unsigned(kind)), photographs_(photographs) {
    const bool isDark = kind == Kind::albumOnDark || (kind == Kind::lid && chance(0.3));
    const auto lid = std::uint8_t(isDark ? between(5, 120) : between(235, 254));
    fillDib(bitmap, {lid, lid, lid});
    if (kind == Kind::strips) {
      layStrips(lid);
    } else {
      const bool isOnLid = kind == Kind::lid || kind == Kind::touching;
      // For the other kinds this also lays the page, so it has to run before any print is laid.
      const TurnedBox room =
          isOnLid ? boxAt({width / 2.0, height / 2.0}, 285 * mm, 198 * mm, 0) : layPage(kind);
      kind == Kind::touching ? layTouchingPrints(room) : layPrints(room, kind);
      // A dark band along the left edge of the bed. It isn't recorded, so a frame on it counts as
      // false.
      if (chance(0.3)) lay(TurnedBox::upright({0, 0, between(2, 5) * mm, height}), even({12, 12, 12}));
    }
    // Dust and then noise come last, so that they lie on the pictures as well as on the
    // background.
    addDust(40);
    addNoise();
  }

  /// Counts the pictures that have a frame within 0.3 degrees and 1 % of their size.
  int countFramed(const std::vector<Quad>& frames) const {
    // A frame may follow the image or the outside of its white border, which the negative inset
    // restores.
    return int(std::ranges::count_if(pictures, [&](const Picture& picture) {
      return std::ranges::any_of(frames, [&](const Quad& frame) {
        return fits(frame, picture.box, picture.covered) ||
               fits(frame, picture.box.inset(-picture.border), 0);
      });
    }));
  }
  /// A frame is false when it lies on no picture, or on one that has a frame already.
  bool hasFalseFrame(const std::vector<Quad>& frames) const {
    // Compares the number of frames with the number of pictures that hold the centre of some
    // frame. With three frames, two of them centred in the same picture, only two pictures count,
    // and 3 > 2 reports a false frame.
    return std::ssize(frames) > std::ranges::count_if(pictures, [&](const Picture& picture) {
             return std::ranges::any_of(
                 frames, [&](const Quad& frame) { return picture.box.contains(quadCenter(frame)); });
           });
  }

  std::vector<Picture> pictures;

 private:
  // Compares direction first and then the four sides, each by its distance along the axes of the
  // wanted box.
  static bool fits(const Quad& frame, const TurnedBox& box, double covered) {
    const DoublePoint top = frame[1] - frame[0];
    // The remainder of a quarter turn lets a frame begin at any of its corners: 90.2 degrees
    // against 0 leaves 0.2.
    if (std::abs(std::remainder(std::atan2(top.y, top.x) - box.angle, std::numbers::pi / 2)) >
        degreesToRadians(0.3))
      return false;
    Quad middles;
    // The middle of a side stays in place when the frame is slightly turned, whereas its corners
    // would make the box around them larger.
    for (std::size_t side = 0; side < 4; ++side) middles[side] = 0.5 * (frame[side] + frame[(side + 1) % 4]);
    // Both boxes go through boxAround at the same angle, which gives them the same origin.
    // Otherwise their sides couldn't be subtracted.
    const TurnedBox found = boxAround(middles, box.angle), wanted = boxAround(box.corners(), box.angle);
    for (std::size_t side = 0; side < 4; ++side) {
      // Odd sides are top and bottom and are measured against the height, the others against the
      // width. A picture of 600 by 400 pixels allows 6 at the left and right and 4 above and
      // below.
      const double allowed =
          0.01 * (side % 2 ? box.height() : box.width()) + (side == TurnedBox::right ? covered : 0);
      if (std::abs(found.sides[side] - wanted.sides[side]) > allowed) return false;
    }
    return true;
  }

  bool chance(double share) { return between(0, 1) < share; }

  Painting clouds() {
    // For each channel there is a frequency across (0 to 2), one down (3 to 5) and a phase (6 to
    // 8). The levels stay between 25 and 205.
    std::array<double, 9> waves;
    for (double& wave : waves) wave = between(2, 14);
    return [=](double x, double y) {
      ProbedColor color;
      for (std::size_t i = 0; i < 3; ++i)
        color[i] =
            float(115 + 90 * std::sin(waves[i] * x + waves[6 + i]) * std::sin(waves[3 + i] * y + 3 * x));
      return color;
    };
  }

  /// Gives some part of some photograph, perhaps on its side, faded or without colours.
  Painting photograph() {
    if (photographs_.empty()) return clouds();
    // `between` can return its upper end, so the 0.001 keeps the index below the size: with four
    // photographs the largest is 3.999, which becomes 3.
    const Bitmap& source = photographs_[std::size_t(between(0, double(photographs_.size()) - 0.001))];
    // The limits depend on `size`, so that the chosen part ends at 0.99 of the photograph at most.
    const double size = between(0.5, 0.99), left = between(0, 0.99 - size), top = between(0, 0.99 - size);
    const bool isTurned = chance(0.3), isGrey = chance(0.2);
    const auto faded = float(chance(0.3) ? between(0, 0.3) : 0);
    // Everything random is drawn before this point. The photograph is captured by reference and
    // has to outlive the painting.
    return [=, &source](double x, double y) {
      if (isTurned) std::swap(x, y);
      // Pixels on the edge of a box ask for places slightly outside 0 to 1. The clamp keeps them
      // in the chosen part, as value() throws when there is no colour.
      const DoublePoint place{(left + size * std::clamp(x, 0.0, 1.0)) * source.width(),
                              (top + size * std::clamp(y, 0.0, 1.0)) * source.height()};
      ProbedColor color = colorBetweenPixels(source, place).value();
      if (isGrey) color.fill(color[1]);
      // Fading pulls a level towards 170, and the rest squeezes 0 to 255 into 8 to about 243. A
      // black that is faded by 0.3 becomes 51 and then about 55.
      for (float& level : color) level = 8 + 0.92F * (level + faded * (170 - level));
      return color;
    };
  }

  // Lays the page with its decoration and returns the area for prints, 12 mm inside its edges.
  TurnedBox layPage(Kind kind) {
    const ProbedColor paper = chance(0.2) ? ProbedColor{35, 33, 32}
                              : chance(0.7)
                                  ? ProbedColor{232, 220, float(between(170, 205))}
                                  : ProbedColor{float(between(90, 200)), float(between(90, 200)), 150};
    const bool isOnDark = kind == Kind::albumOnDark;
    const double period = between(25, 70), pattern = kind == Kind::patternedPage ? between(6, 22) : 0;
    // Above a size of 1 the page is larger than the bed, so some of its edges lie outside the
    // scan.
    const double size = between(0.9, 1.03), shade = isOnDark ? between(-30, 30) : between(-8, 8);
    TurnedBox page = boxAt({width / 2.0, height / 2.0}, size * width, size * height, between(-1.5, 1.5));
    if (isOnDark) {
      const int side = int(between(0, 3.99));
      // Moves one side inwards, as left and top grow and right and bottom shrink. The dark
      // background shows in the band this leaves.
      page.sides[side] += (side < 2 ? 1 : -1) * between(5, 25) * mm;
    }
    // Half of the pages have yellowed, towards all edges or only above and below.
    const double yellowed = chance(0.5) ? between(0.2, 1.2) : 0, reach = between(0.04, 0.2);
    // The huge factor keeps the distance from the left and right edges out of the minimum below.
    const double beside = chance(0.5) ? size * width : 1e9;
    // `isStriped` is drawn once, when the lambda is made. The painting itself mustn't draw, since
    // `lay` calls it from parallel rows.
    lay(page, [&, isStriped = chance(0.5)](double x, double y) {
      double change =
          shade * (x - 0.5) + pattern * std::sin(6 * period * x) * (isStriped ? 1 : std::sin(4 * period * y));
      // Darkens the middle of the page by 60 %, which falls to about 24 % at a hundredth of the
      // width beside it.
      const double fold = kind == Kind::openAlbum || isOnDark ? 0.6 * std::exp(-std::abs(x - 0.5) * 90) : 0;
      const double depth = std::min(std::min(x, 1 - x) * beside, std::min(y, 1 - y) * size * height);
      const double yellow = yellowed * std::clamp(1 - depth / (reach * height), 0.0, 1.0);
      ProbedColor color = paper;
      for (std::size_t i = 0; i < 3; ++i) {
        // The third channel loses most, which makes the paper yellow: at a `yellow` of 1, a level
        // of 200 there drops to 126.
        const double level = paper[i] * (1 - yellow * std::array{0.03, 0.14, 0.37}[i]) + change;
        // `lay` converts to bytes without a check, so the level has to be brought into range here.
        color[i] = float(std::clamp(level * (1 - fold), 0.0, 255.0));
      }
      return color;
    });
    // Three squares on one spot, turned by 30 degrees each, form a star with twelve points. It
    // ends within 10 mm of the page's side, outside the area for prints, and isn't recorded as a
    // picture.
    for (const double y : {-0.2, 0.2}) {
      for (const double degrees : {0, 30, 60})
        lay(boxAt(page.toPixels({page.sides[0] + 7 * mm, y * height}), 4 * mm, 4 * mm, degrees),
            even({250, 250, 250}));
    }
    return page.inset(12 * mm);
  }

  // The border is taken from the inside of `box`, so a print needs the same room with and without
  // one. The shadow has to be laid first, because the print covers most of it.
  void layPrint(const TurnedBox& box, bool mayHaveBorder) {
    const double border = mayHaveBorder && chance(0.35) ? between(2, 5) * mm : 0;
    if (chance(0.5)) layShadow(box);
    if (border > 0) lay(box, even({244, 241, float(between(220, 240))}));
    lay(box.inset(border), photograph());
    pictures.push_back({box.inset(border), border});
  }

  void layShadow(TurnedBox box) {
    const double reach = between(0.4, 1) * mm;
    // Shifted by half the reach and then enlarged by all of it, the shadow of an upright print
    // shows 0.5 of the reach at the left and top and 1.5 at the right and bottom.
    box.origin = box.origin + DoublePoint{0.5 * reach, 0.5 * reach};
    // The painting reads from a copy, because `lay` changes the bitmap in parallel rows meanwhile.
    const Bitmap below = bitmap;
    const TurnedBox outer = box.inset(-reach);
    lay(outer, [&](double x, double y) {
      const double depth = std::min(std::min(x, 1 - x) * outer.width(), std::min(y, 1 - y) * outer.height());
      const DoublePoint own{outer.sides[0] + x * outer.width(), outer.sides[1] + y * outer.height()};
      ProbedColor color = colorBetweenPixels(below, outer.toPixels(own)).value_or(ProbedColor{});
      // The shadow deepens inwards up to 25 %. With a reach of 4 pixels, a place 3 pixels inside
      // is darkened by 12.5 %.
      for (float& level : color) level *= float(1 - 0.25 * std::clamp(depth / (1.5 * reach), 0.0, 1.0));
      return color;
    });
  }

  // Strokes like handwriting under the middle 60 % of the print. Scaling the sides works only
  // because boxAt puts the origin in the centre.
  void writeBelow(const TurnedBox& print) {
    for (double x = 0.6 * print.sides[0]; x < 0.6 * print.sides[2]; x += between(0.5, 2) * mm) {
      lay(boxAt(print.toPixels({x, print.sides[3] + between(2, 4) * mm}), between(2, 5) * mm, 0.5 * mm,
                between(-80, 80)),
          even({40, 40, 110}));
    }
  }

  void layPrints(const TurnedBox& room, Kind kind) {
    const int columns = kind == Kind::openAlbum || kind == Kind::albumOnDark ? 2 : int(between(1, 3.99)),
              rows = int(between(1, 2.99));
    const double cellWidth = room.width() / columns, cellHeight = room.height() / rows;
    for (int cell = 0; cell < columns * rows; ++cell) {
      // The first cell is never skipped, so there is at least one print.
      if (cell > 0 && chance(0.15)) continue;
      const double degrees = chance(0.6) ? between(-2, 2) : between(-20, 20), shape = between(1, 1.55);
      const DoublePoint size = cellWidth > cellHeight ? DoublePoint{shape, 1} : DoublePoint{1, shape};
      // The bounds of the turned print at unit size, from which its scale follows.
      const DoubleRect needed = quadBoundsRect(boxAt({}, size.x, size.y, degrees).corners());
      // Leaves a gap around the print. An unturned shape of 1.5 by 1 in a cell of 600 by 500 could
      // have a scale of 400; a factor of 0.8 makes it 480 by 320.
      const double scale =
          between(0.7, 0.92) * std::min(cellWidth / needed.width, cellHeight / needed.height);
      const DoublePoint centre = room.toPixels({room.sides[0] + (cell % columns + 0.5) * cellWidth,
                                                room.sides[1] + (cell / columns + 0.5) * cellHeight});
      const TurnedBox box = boxAt(centre, scale * size.x, scale * size.y, degrees);
      // Written before the print is laid, so that the print covers strokes that reach into it.
      if (kind != Kind::lid && chance(0.5)) writeBelow(box);
      layPrint(box, true);
    }
  }

  /// Each row is a pair that touches along a side or at a corner, or overlaps there.
  void layTouchingPrints(const TurnedBox& room) {
    for (const double y : {-0.25, 0.25}) {
      const double tall = between(55, 72) * mm, wide = tall * between(1.25, 1.5), degrees = between(-2, 2);
      const bool overlaps = chance(0.3);
      // Half a width to the left and 6 mm up, since its partner goes to the right and mostly
      // lower.
      const TurnedBox first =
          boxAt(room.toPixels({-wide / 2, y * room.height() - 6 * mm}), wide, tall, degrees);
      // From centre to centre along the axes of the first print, so less than `wide` means an
      // overlap.
      const DoublePoint offset = overlaps ? DoublePoint{wide - between(2, 8) * mm, between(8, 16) * mm}
                                          : DoublePoint{wide + between(0, 0.5) * mm, between(0, 12) * mm};
      layPrint(first, false);
      // Has to follow the layPrint of the lower print, whose entry is the last one. The 4 % of the
      // height allows for the tilt of the upper print: 4 degrees over half the height move its
      // edge by about 3.5 %.
      if (overlaps) pictures.back().covered = wide - offset.x + 0.04 * tall;
      layPrint(boxAt(first.toPixels(offset), wide, tall,
                     degrees + (overlaps ? between(-4, 4) : between(-0.4, 0.4))),
               false);
    }
  }

  void layStrips(float light) {
    const int count = int(between(1, 3.99)), frames = int(between(3, 6.99));
    // Only a single strip of at most five frames may be turned freely. Five take up to 190 mm and
    // fit the bed's height of 210 mm, while six need up to 228 mm.
    const double degrees = count == 1 && frames < 6 ? between(-180, 180) : between(-6, 6);
    const double scale = count == 1 && frames < 4 ? between(1, 1.4) * mm : between(0.8, 1) * mm;
    // A box without size, used only for its turned axes through the middle of the bed.
    const TurnedBox all = boxAt({width / 2.0, height / 2.0}, 0, 0, degrees);
    const ProbedColor base =
        chance(0.25) ? ProbedColor{190, 185, 195} : ProbedColor{215, float(between(110, 150)), 80};
    for (int strip = 0; strip < count; ++strip) {
      // Strips are 48 units apart and 35 wide. Three of them lie at -48, 0 and 48.
      const DoublePoint centre = all.toPixels({0, (strip - (count - 1) / 2.0) * 48 * scale});
      layStrip(boxAt(centre, frames * 38 * scale, 35 * scale, degrees + between(-2, 2)), base, light);
    }
  }

  void layStrip(const TurnedBox& film, const ProbedColor& base, float light) {
    // The film is 35 units high, so its height gives back the scale.
    const double scale = film.height() / 35, degrees = film.angle / degreesToRadians(1);
    lay(film, even(base));
    // Holes along both edges show the level of the background. They end 0.69 units short of the
    // pictures, which are 24 units high.
    for (double x = film.sides[0] + between(1.5, 4) * scale; x < film.sides[2] - scale; x += 4.75 * scale) {
      for (const double y : {-14.085, 14.085})
        lay(boxAt(film.toPixels({x, y * scale}), 1.98 * scale, 2.79 * scale, degrees),
            even({light, light, light}));
    }
    // With two per winding, pictures of half the length stand at half the pitch, so four frames
    // give eight pictures.
    const int perWinding = chance(0.15) ? 2 : 1;
    const double pitch = 38.0 / perWinding * scale,
                 length = (perWinding == 1 ? between(35.6, 36.6) : 17.5) * scale;
    for (double x = film.sides[0] + pitch / 2; x < film.sides[2]; x += pitch) {
      const TurnedBox box =
          boxAt(film.toPixels({x + between(-0.3, 0.3) * scale, 0}), length, 24 * scale, degrees);
      // The init-captures choose one subject and one exposure for the whole picture.
      lay(box, [&, subject = photograph(), exposure = between(15, 120)](double u, double v) {
        ProbedColor color = subject(u, v);
        // Makes a negative: the lighter the subject, the darker the film. With a base of 215 and
        // an exposure of 60, black gives about 209 and white about 70.
        for (int channel = 0; channel < 3; ++channel)
          color[channel] =
              float(base[channel] * std::pow(1.1 + exposure * std::pow(color[channel] / 255, 2.2), -0.273));
        return color;
      });
      // A strip may be turned by any angle. Levelling records 170 degrees as -10, and 100 degrees
      // as 10 with width and height exchanged.
      pictures.push_back({box.levelled()});
    }
  }

  // Not a copy. It is read only while the constructor lays pictures.
  const std::vector<Bitmap>& photographs_;
};
