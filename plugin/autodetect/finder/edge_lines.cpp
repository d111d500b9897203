#include "autodetect/finder/edge_lines.h"

#include <algorithm>
#include <cmath>

#include "imaging/parallel_rows.h"

namespace {

/// Pixels of a row that vote together, which quiets the noise; at 5 degrees they rise by less than one.
constexpr int segmentWidth = 8;
constexpr float faintestStep = 2.5;  // levels
/// A step must be so many times higher than the outside is rough.
constexpr float stepPerRoughness = 2.5;
/// Rows on either side of an edge that get some of its vote.
constexpr float voteReach = 1.5;
constexpr float fewestVotes = 2;  // segments

/// The rows of one segment: their means, and how far their pixels stray from those.
struct SegmentRows {
  std::vector<float> means, roughness;

  SegmentRows(const LightnessPlane& plane, int segment) {
    for (int y = 0; y < plane.height; ++y) {
      const float* pixels = &plane.values[std::size_t(y) * plane.width + segment * segmentWidth];
      float sum = 0, strays = 0;
      for (int x = 0; x < segmentWidth; ++x) sum += pixels[x];
      for (int x = 0; x < segmentWidth; ++x) strays += std::abs(pixels[x] - sum / segmentWidth);
      means.push_back(sum / segmentWidth);
      roughness.push_back(strays / segmentWidth);
    }
  }

  int inside(int y) const { return std::clamp(y, 0, int(means.size()) - 1); }
  float mean(int y) const { return means[inside(y)]; }
  /// The slope above row `y`, smoothed as Sobel does.
  float slope(int y) const { return std::abs(mean(y + 1) + mean(y) - mean(y - 1) - mean(y - 2)) / 2; }
  float sharpSlope(int y) const { return slope(y) + std::abs(mean(y) - mean(y - 1)); }
  /// Compares two rows.
  float unrest(int near, int far) const {
    return std::max(std::abs(mean(near) - mean(far)),
                    std::min(roughness[inside(near)], roughness[inside(far)]));
  }
};

void vote(std::vector<float>& evidence, float place) {
  const int last = std::min(int(place + voteReach), int(evidence.size()) - 1);
  for (int y = std::max(int(std::ceil(place - voteReach)), 0); y <= last; ++y) {
    const float distance = (float(y) - place) / voteReach;
    evidence[y] = std::max(evidence[y], 1 - distance * distance);
  }
}

}  // namespace

LightnessPlane LightnessPlane::of(const Bitmap& bitmap, const Rect& region, int factor) {
  LightnessPlane plane{rectWidth(region) / factor, rectHeight(region) / factor};
  plane.values.resize(std::size_t(plane.width) * plane.height);
  const float weight = 1.0F / float(3 * factor * factor);
  parallelRows(plane.height, [&](int y) {
    for (int row = y * factor; row < (y + 1) * factor; ++row) {
      const std::uint8_t* pixel = bitmap.pixel(region.left, region.top + row);
      for (int x = 0; x < plane.width * factor; ++x, pixel += bitmap.bytesPerPixel())
        plane.values[std::size_t(y) * plane.width + x / factor] +=
            weight * float(pixel[0] + pixel[1] + pixel[2]);
    }
  });
  return plane;
}

LightnessPlane LightnessPlane::transposed() const {
  LightnessPlane result{height, width, std::vector<float>(values.size())};
  parallelRows(width, [&](int x) {
    for (int y = 0; y < height; ++y) result.values[std::size_t(x) * height + y] = at(x, y);
  });
  return result;
}

double EdgeLine::lengthOnEdges(double from, double to) const {
  const auto upTo = [&](double place) {
    const double segment =
        std::clamp((place - firstSegmentPlace) / segmentWidth, 0.0, double(votes.size() - 1));
    const auto whole = std::min(std::size_t(segment), votes.size() - 2);
    return votes[whole] + (segment - double(whole)) * (votes[whole + 1] - votes[whole]);
  };
  return (upTo(to) - upTo(from)) * segmentWidth;
}

EdgeLines::EdgeLines(const LightnessPlane& plane, bool isOutsideLighter)
    : width_(plane.width), rows_(plane.height), segments_(plane.width / segmentWidth) {
  for (auto& kind : evidence_) kind.assign(segments_, std::vector<float>(rows_));
  parallelRows(segments_, [&](int segment) {
    const SegmentRows rows(plane, segment);
    for (int y = 1; y < rows_; ++y) {
      const float step = rows.slope(y);
      if (step < faintestStep) continue;
      const float before = rows.sharpSlope(y - 1), here = rows.sharpSlope(y), after = rows.sharpSlope(y + 1);
      if (here <= before || here < after) continue;
      const float place = float(y) + (after - before) / (2 * (2 * here - before - after));
      const Kind lighterOutside = rows.mean(y - 2) > rows.mean(y + 1) ? upper : lower;
      for (const Kind kind : {upper, lower}) {
        if (isOutsideLighter && kind != lighterOutside) continue;
        const float unrest = kind == upper ? rows.unrest(y - 2, y - 3) : rows.unrest(y + 1, y + 2);
        if (step > stepPerRoughness * unrest) vote(evidence_[kind][segment], place);
      }
    }
  });
}

int EdgeLines::rowShift(int segment, double slope) const {
  return int(std::lround(((segment + 0.5) * segmentWidth - width_ / 2.0) * slope));
}

std::vector<EdgeLine> EdgeLines::strongest(Kind kind, double slope, std::size_t count) const {
  // A line may cross the middle column outside the plane.
  const int margin = std::abs(rowShift(0, slope)) + 2;
  std::vector<float> votes(rows_ + 2 * margin);
  for (int segment = 0; segment < segments_; ++segment) {
    float* shifted = votes.data() + margin - rowShift(segment, slope);
    const float* evidence = evidence_[kind][segment].data();
    for (int y = 0; y < rows_; ++y) shifted[y] += evidence[y];
  }
  std::vector<int> peaks;
  for (int i = 1; i + 1 < std::ssize(votes); ++i) {
    if (votes[i] >= fewestVotes && votes[i] > votes[i - 1] && votes[i] >= votes[i + 1]) peaks.push_back(i);
  }
  std::ranges::stable_sort(peaks, std::greater(), [&](int i) { return votes[i]; });
  peaks.resize(std::min(peaks.size(), count));

  std::vector<EdgeLine> lines;
  for (const int i : peaks) {
    const double between = (votes[i + 1] - votes[i - 1]) / (2 * (2 * votes[i] - votes[i - 1] - votes[i + 1]));
    EdgeLine& line = lines.emplace_back(EdgeLine{i - margin + between - rows_ / 2.0, {0}, -width_ / 2.0});
    for (int segment = 0; segment < segments_; ++segment) {
      const int y = i - margin + rowShift(segment, slope);
      line.votes.push_back(line.total() + (y >= 0 && y < rows_ ? evidence_[kind][segment][y] : 0));
    }
  }
  return lines;
}
