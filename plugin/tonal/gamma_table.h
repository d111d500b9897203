#pragma once

#include <cstdint>
#include <vector>

/// `count` entries from 0 to `maximum` - 1 that rise with the power 1 / `gamma`. `limitSlope` makes gammas
/// from 1.1 start less steeply near black.
std::vector<std::uint16_t> buildGammaTable(int count, int maximum, double gamma, bool limitSlope = false);

/// A gamma with its table of 65,536 entries, which all tone curves of a run share.
class ToneGamma {
 public:
  explicit ToneGamma(double gamma = 2.2, bool limitSlope = false);

  double value() const { return gamma_; }
  std::vector<std::uint16_t> table(int count) const;

 private:
  double gamma_;
  bool limitSlope_;
  std::vector<std::uint16_t> table_;
};
