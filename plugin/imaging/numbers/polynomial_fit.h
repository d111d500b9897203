#pragma once

#include <span>
#include <vector>

/// Samples for a fit: each row holds an observed value and the inputs that belong to it.
class DoubleTable {
 public:
  explicit DoubleTable(int inputs) : inputs_(inputs) {}

  void appendDoubleRow(std::span<const double> inputs, double observed);

  int rows() const { return int(observed_.size()); }
  int inputs() const { return inputs_; }
  double observed(int row) const { return observed_[std::size_t(row)]; }
  std::span<const double> inputsOf(int row) const {
    return std::span(values_).subspan(std::size_t(row) * std::size_t(inputs_), std::size_t(inputs_));
  }

 private:
  int inputs_;
  std::vector<double> observed_, values_;
};

/// A polynomial in several variables with all terms from a lowest to a highest total degree. Terms stand by
/// degree, then by the exponents of the last variable, the one before it, and so on: 1, x0, x1, x0², x0x1,
/// x1².
class PolynomialModel {
 public:
  PolynomialModel(int lowestDegree, int highestDegree, int variables);

  int variables() const { return variables_; }
  int termCount() const { return int(coefficients.size()); }
  std::span<const int> termExponents(int term) const {
    return std::span(exponents_)
        .subspan(std::size_t(term) * std::size_t(variables_), std::size_t(variables_));
  }
  double evaluateMonomial(int term, std::span<const double> inputs) const;

  std::vector<double> coefficients;  ///< one for each term; 0 until a fit succeeds
  bool isFitted = false;

 private:
  int variables_;
  std::vector<int> exponents_;
};

/// Fits the coefficients to the samples by least squares. It answers false when the samples don't determine
/// them; the model is unchanged then.
bool solveLeastSquares(PolynomialModel& model, const DoubleTable& samples);

double evaluatePolynomialModel(const PolynomialModel& model, std::span<const double> inputs);

/// Tells how well a fitted model follows the samples: 1 is perfect, 0 not at all.
double correlationOfFit(const PolynomialModel& model, const DoubleTable& samples);
