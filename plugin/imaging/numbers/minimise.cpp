#include "imaging/numbers/minimise.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "imaging/numbers/vector3.h"

namespace {

using SpaceCost = std::function<double(const Vector3&)>;

struct LineProbe {
  double at, value;
};

/// The cost along one line.
struct SearchLine {
  const SpaceCost& cost;
  Vector3 origin, direction;

  LineProbe probe(double at) const { return {at, cost(origin + at * direction)}; }
};

/// Three places on a line, of which the middle one is the lowest.
struct LineValley {
  LineProbe behind, middle, ahead;
};

/// The lowest place of the parabola through the three.
double vertexOfParabola(const LineValley& valley) {
  const auto& [a, b, c] = valley;
  const double r = (b.at - a.at) * (b.value - c.value), q = (b.at - c.at) * (b.value - a.value);
  const double divisor = std::copysign(std::max(std::abs(q - r), 1e-20), q - r);
  return b.at - ((b.at - c.at) * q - (b.at - a.at) * r) / (2 * divisor);
}

LineValley findValley(const SearchLine& line, double valueAtOrigin) {
  const auto beyond = [&](const LineProbe& from, const LineProbe& to) {
    return line.probe(to.at + 1.618034 * (to.at - from.at));
  };
  LineProbe a{0, valueAtOrigin}, b = line.probe(0.618033984452737);
  if (b.value > a.value) std::swap(a, b);
  LineProbe c = beyond(a, b);

  while (c.value < b.value) {
    const double guess = vertexOfParabola({a, b, c}), limit = b.at + 100 * (c.at - b.at);
    LineProbe next;
    if ((b.at - guess) * (guess - c.at) > 0) {
      next = line.probe(guess);
      if (next.value < c.value) return {b, next, c};
      if (next.value > b.value) return {a, b, next};
      next = beyond(b, c);
    } else if ((c.at - guess) * (guess - limit) > 0) {
      next = line.probe(guess);
      if (next.value < c.value) {
        b = std::exchange(c, next);
        next = beyond(b, c);
      }
    } else {
      next = (guess - limit) * (limit - c.at) >= 0 ? line.probe(limit) : beyond(b, c);
    }
    a = std::exchange(b, std::exchange(c, next));
  }
  return {a, b, c};
}

/// Brent's method: steps to the vertex of a parabola while those get shorter, and golden sections otherwise.
class ValleySearch {
 public:
  explicit ValleySearch(const LineValley& valley)
      : low_(std::min(valley.behind.at, valley.ahead.at)),
        high_(std::max(valley.behind.at, valley.ahead.at)),
        best_(valley.middle),
        second_(best_),
        third_(best_) {}

  LineProbe lowest(const SearchLine& line, double tolerance) {
    for (int i = 0; i < 100; ++i) {
      const double shortest = tolerance * std::abs(best_.at) + 1e-10;
      if (std::abs(best_.at - middle()) <= 2 * shortest - (high_ - low_) / 2) break;
      if (!chooseParabolicStep(shortest)) {
        earlierStep_ = (best_.at >= middle() ? low_ : high_) - best_.at;
        step_ = 0.381966 * earlierStep_;
      }
      take(line.probe(best_.at + std::copysign(std::max(std::abs(step_), shortest), step_)));
    }
    return best_;
  }

 private:
  double middle() const { return (low_ + high_) / 2; }

  bool chooseParabolicStep(double shortest) {
    if (std::abs(earlierStep_) <= shortest) return false;
    const double at = vertexOfParabola({second_, best_, third_});
    const bool isParabola = second_.at != third_.at && second_.at != best_.at && third_.at != best_.at;
    if (!(isParabola && at > low_ && at < high_ && std::abs(at - best_.at) < std::abs(earlierStep_) / 2))
      return false;
    const bool isNearEnd = at - low_ < 2 * shortest || high_ - at < 2 * shortest;
    earlierStep_ = step_;
    step_ = isNearEnd ? std::copysign(shortest, middle() - best_.at) : at - best_.at;
    return true;
  }

  void take(const LineProbe& probe) {
    if (probe.value <= best_.value) {
      (probe.at >= best_.at ? low_ : high_) = best_.at;
      third_ = std::exchange(second_, std::exchange(best_, probe));
      return;
    }
    (probe.at < best_.at ? low_ : high_) = probe.at;
    if (probe.value <= second_.value || second_.at == best_.at) {
      third_ = std::exchange(second_, probe);
    } else if (probe.value <= third_.value || third_.at == best_.at || third_.at == second_.at) {
      third_ = probe;
    }
  }

  double low_, high_;
  LineProbe best_, second_, third_;
  double step_ = 0, earlierStep_ = 0;
};

SearchPoint lineMinimise(const SpaceCost& cost, const SearchPoint& start, const Vector3& direction,
                         double tolerance) {
  const SearchLine line{cost, start.point, direction};
  const LineProbe lowest = ValleySearch(findValley(line, start.value)).lowest(line, tolerance);
  return {start.point + lowest.at * direction, lowest.value};
}

}  // namespace

SearchPoint powellMinimise(const SpaceCost& cost, const Vector3& start, double tolerance, int iterations) {
  std::array<Vector3, 3> directions{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  SearchPoint now{start, cost(start)};
  Vector3 earlierPoint = start;
  for (int pass = 1; pass < iterations; ++pass) {
    const double before = now.value;
    double largestGain = 0;
    Vector3* bestDirection = directions.data();
    for (Vector3& direction : directions) {
      const double previous = now.value;
      now = lineMinimise(cost, now, direction, tolerance);
      if (previous - now.value <= largestGain) continue;
      largestGain = previous - now.value;
      bestDirection = &direction;
    }
    if (!(2 * std::abs(before - now.value) > tolerance * (std::abs(before) + std::abs(now.value)))) break;

    // The way of this pass replaces the direction that made most of it, unless the set would become flat.
    const Vector3 way = now.point - std::exchange(earlierPoint, now.point);
    const double further = cost(now.point + way);
    const double otherGains = before - now.value - largestGain, furtherGain = before - further;
    if (furtherGain > 0 && 2 * (before - 2 * now.value + further) * otherGains * otherGains <
                               largestGain * furtherGain * furtherGain) {
      now = lineMinimise(cost, now, way, tolerance);
      *bestDirection = way;
    }
  }
  return now;
}
