#include <gmock/gmock.h>

#include "imaging/numbers/curve_points.h"
#include "imaging/numbers/fixed_point.h"
#include "imaging/numbers/hue.h"
#include "imaging/numbers/polynomial_fit.h"
#include "imaging/numbers/ranking.h"
#include "imaging/numbers/scramble.h"
#include "imaging/numbers/small_matrix.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

TEST(SmallMatrix, InverseTimesMatrixIsIdentity) {
  const Matrix3 matrix{2, -1, 0.5, 0, 3, 1, 4, 1, -2};
  EXPECT_THAT(multiplyMatrix3(matrix, invertMatrix3(matrix).value()),
              Pointwise(DoubleNear(1e-12), Matrix3{1, 0, 0, 0, 1, 0, 0, 0, 1}));
  EXPECT_EQ(invertMatrix2({2, 1, 0, 4}), (Matrix2{0.5, -0.125, 0, 0.25}));
  EXPECT_FALSE(invertMatrix3({1, 2, 3, 1, 2, 3, 7, 8, 9}));
  EXPECT_FALSE(invertMatrix2({1, 2, 2, 4}));
}

TEST(SmallMatrix, SolvesLinearSystems) {
  struct {
    std::vector<double> matrix, rightSide, solution;
  } cases[] = {
      {{0, 1, 1, 0}, {3, 5}, {5, 3}},
      {{4}, {2}, {0.5}},
      {{2, 1, -1, -3, -1, 2, -2, 1, 2}, {8, -11, -3}, {2, 3, -1}},
      {{0, 1, 0, 2}, {1, 1}, {}},  // no pivot in the first column
      {{1, 2, 2, 4}, {1, 1}, {}},  // the last pivot is 0
  };
  for (auto& [matrix, rightSide, expected] : cases) {
    std::vector<double> solution(rightSide.size(), 77.0);
    const bool isSolved = solveLinearSystem(matrix, rightSide, solution);
    EXPECT_EQ(isSolved, !expected.empty());
    EXPECT_THAT(solution,
                Pointwise(DoubleNear(1e-12), isSolved ? expected : std::vector(solution.size(), 77.0)));
  }
}

TEST(PolynomialFit, TermsStandByDegreeThenByLastVariable) {
  const PolynomialModel model(0, 2, 2);
  std::vector<std::vector<int>> terms;
  for (int term = 0; term < model.termCount(); ++term) {
    terms.emplace_back(model.termExponents(term).begin(), model.termExponents(term).end());
  }
  EXPECT_THAT(terms, ElementsAre(ElementsAre(0, 0), ElementsAre(1, 0), ElementsAre(0, 1), ElementsAre(2, 0),
                                 ElementsAre(1, 1), ElementsAre(0, 2)));
  EXPECT_THAT(PolynomialModel(2, 2, 3).termExponents(3), ElementsAre(1, 0, 1));
  EXPECT_EQ(PolynomialModel(0, 3, 3).termCount(), 20);
}

TEST(PolynomialFit, FindsThePolynomialBehindTheSamples) {
  DoubleTable samples(2);
  for (double x = 0; x < 4; ++x) {
    for (double y = 0; y < 4; ++y)
      samples.appendDoubleRow(std::array{x, y}, 1 - 2 * x + 3 * x * y + 0.5 * y * y);
  }
  PolynomialModel model(0, 2, 2);
  ASSERT_TRUE(solveLeastSquares(model, samples));
  EXPECT_THAT(model.coefficients, Pointwise(DoubleNear(1e-9), {1.0, -2.0, 0.0, 0.0, 3.0, 0.5}));
  EXPECT_NEAR(evaluatePolynomialModel(model, std::array{5.0, 2.0}), 23, 1e-8);
  EXPECT_NEAR(correlationOfFit(model, samples), 1, 1e-12);
}

TEST(PolynomialFit, RefusesTooFewSamples) {
  DoubleTable samples(1);
  samples.appendDoubleRow(std::array{2.0}, 1);
  PolynomialModel model(0, 2, 1);
  EXPECT_FALSE(solveLeastSquares(model, samples));
  EXPECT_FALSE(model.isFitted);
  EXPECT_EQ(correlationOfFit(model, samples), 0);
}

TEST(CurvePoints, GoesStraightBetweenAndBeyondPoints) {
  const CurvePoints points{{0, 10, 10, 20}, {0, 100, 50, 0}};
  EXPECT_EQ(interpolateCurvePoints(points, -1), -10);
  EXPECT_EQ(interpolateCurvePoints(points, 5), 50);
  EXPECT_EQ(interpolateCurvePoints(points, 12), 40);
  EXPECT_EQ(interpolateCurvePoints(points, 30), -50);
  EXPECT_EQ(interpolateCurvePoints({{1}, {5}}, 3), 3);
}

TEST(FixedPoint, RoundsAndStaysInRange) {
  EXPECT_EQ(doubleToFixed(-1.5), -0x18000);
  EXPECT_EQ(doubleToFixed(1e9), std::numeric_limits<std::int32_t>::max());
}

TEST(Hue, GoesThereAndBack) {
  for (const RgbDouble& color :
       {RgbDouble{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0.2, 0.3, 0.9}, {0.9, 0.4, 0.5}}) {
    const RgbDouble back = hslToRgb(colorToHueSaturation(color));
    EXPECT_THAT((std::array{back.red, back.green, back.blue}),
                Pointwise(DoubleNear(1e-12), {color.red, color.green, color.blue}));
  }
  EXPECT_EQ(colorToHueSaturation({0, 1, 0}).hue, 1.0 / 3);
  EXPECT_EQ(colorToHueSaturation({1, 0, 0}).hue, 0);
  EXPECT_EQ(colorToHueSaturation({1, 0, 0}, 0.5).hue, 1);
  EXPECT_EQ(colorToHueSaturation({0.5, 0.5, 0.5}, 0.5).hue, 0.5);
}

TEST(Ranking, FindsMiddleAndRank) {
  EXPECT_EQ(medianOfInts(std::array{4, 1, 3, 2}), 3);
  EXPECT_EQ(medianOfInts(std::array{-1, -2}), -2);
  EXPECT_EQ(medianOfInts(std::array{7, 100, -5}), 7);
  EXPECT_EQ(medianOfInts({}), 0);
  EXPECT_EQ(kthSmallestDouble(std::array{3.0, 1.0, 2.0}, 1), 2);
  EXPECT_EQ(kthSmallestDouble(std::array{3.0}, 1), 0);
}

TEST(Scramble, TwiceRestores) {
  // The generator's known sequence from seed 1 begins with 16807, 282475249.
  std::array bytes{std::byte{1}, std::byte{2}};
  scrambleBytes(bytes, 1);
  EXPECT_THAT(bytes, ElementsAre(std::byte{1 ^ (16807 & 255)}, std::byte{2 ^ (282475249 & 255)}));
  scrambleBytes(bytes, 1);
  EXPECT_THAT(bytes, ElementsAre(std::byte{1}, std::byte{2}));
}
