#include "imaging/numbers/polynomial_fit.h"

#include <cassert>
#include <cmath>

#include "imaging/numbers/small_matrix.h"

namespace {

/// Appends the exponents of all terms of one degree in the variables 0 to `variable`.
void appendTerms(int degree, int variable, std::vector<int>& term, std::vector<int>& exponents) {
  if (variable == 0) {
    term[0] = degree;
    exponents.insert(exponents.end(), term.begin(), term.end());
    return;
  }
  for (int exponent = 0; exponent <= degree; ++exponent) {
    term[std::size_t(variable)] = exponent;
    appendTerms(degree - exponent, variable - 1, term, exponents);
  }
}

}  // namespace

void DoubleTable::appendDoubleRow(std::span<const double> inputs, double observed) {
  assert(int(inputs.size()) == inputs_);
  values_.insert(values_.end(), inputs.begin(), inputs.end());
  observed_.push_back(observed);
}

PolynomialModel::PolynomialModel(int lowestDegree, int highestDegree, int variables) : variables_(variables) {
  assert(variables > 0 && lowestDegree >= 0);
  std::vector<int> term(std::size_t(variables), 0);
  for (int degree = lowestDegree; degree <= highestDegree; ++degree) {
    appendTerms(degree, variables - 1, term, exponents_);
  }
  coefficients.resize(exponents_.size() / std::size_t(variables));
}

double PolynomialModel::evaluateMonomial(int term, std::span<const double> inputs) const {
  const auto exponents = termExponents(term);
  double product = 1;
  for (std::size_t i = 0; i < exponents.size(); ++i) {
    for (int power = 0; power < exponents[i]; ++power) product *= inputs[i];
  }
  return product;
}

bool solveLeastSquares(PolynomialModel& model, const DoubleTable& samples) {
  if (samples.inputs() != model.variables()) return false;
  const std::size_t terms = std::size_t(model.termCount());
  std::vector<double> normal(terms * terms), rightSide(terms), values(terms), solution(terms);
  for (int sample = 0; sample < samples.rows(); ++sample) {
    for (std::size_t i = 0; i < terms; ++i) {
      values[i] = model.evaluateMonomial(int(i), samples.inputsOf(sample));
    }
    for (std::size_t i = 0; i < terms; ++i) {
      for (std::size_t j = 0; j < terms; ++j) normal[i * terms + j] += values[i] * values[j];
      rightSide[i] += samples.observed(sample) * values[i];
    }
  }
  if (!solveLinearSystem(normal, rightSide, solution)) return false;
  model.coefficients = std::move(solution);
  model.isFitted = true;
  return true;
}

double evaluatePolynomialModel(const PolynomialModel& model, std::span<const double> inputs) {
  double sum = 0;
  for (int term = 0; term < model.termCount(); ++term) {
    sum += model.coefficients[std::size_t(term)] * model.evaluateMonomial(term, inputs);
  }
  return sum;
}

double correlationOfFit(const PolynomialModel& model, const DoubleTable& samples) {
  if (!model.isFitted || samples.inputs() != model.variables() || samples.rows() == 0) return 0;
  std::vector<double> predictions;
  double observedMean = 0, predictedMean = 0;
  for (int sample = 0; sample < samples.rows(); ++sample) {
    predictions.push_back(evaluatePolynomialModel(model, samples.inputsOf(sample)));
    observedMean += samples.observed(sample);
    predictedMean += predictions.back();
  }
  observedMean /= samples.rows();
  predictedMean /= samples.rows();

  double observedSquares = 0, predictedSquares = 0, products = 0;
  for (int sample = 0; sample < samples.rows(); ++sample) {
    const double observed = samples.observed(sample) - observedMean;
    const double predicted = predictions[std::size_t(sample)] - predictedMean;
    observedSquares += observed * observed;
    predictedSquares += predicted * predicted;
    products += observed * predicted;
  }
  if (observedSquares == 0 || predictedSquares == 0) return 0;
  return products / std::sqrt(observedSquares * predictedSquares);
}
