#include <cmath>

#include "film/factory_films.h"
#include "film/film_catalogue.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/steps/film_step.h"
#include "pipeline/test_orders.h"

namespace {

using Light = std::array<double, 3>;

constexpr int side = 40, columns = 6, holder = 30;
constexpr int width = columns * side + 2 * holder, height = 3 * side;

/// Two rows of colours over a row of greys, which rise.
constexpr Light chart[] = {{0.17, 0.08, 0.06}, {0.55, 0.31, 0.22}, {0.12, 0.19, 0.33}, {0.1, 0.15, 0.06},
                           {0.23, 0.22, 0.44}, {0.14, 0.5, 0.4},   {0.05, 0.06, 0.3},  {0.06, 0.3, 0.07},
                           {0.43, 0.04, 0.05}, {0.8, 0.57, 0.05},  {0.5, 0.09, 0.3},   {0.04, 0.24, 0.36},
                           {0.03, 0.03, 0.03}, {0.09, 0.09, 0.09}, {0.2, 0.2, 0.2},    {0.36, 0.36, 0.36},
                           {0.59, 0.59, 0.59}, {0.9, 0.9, 0.9}};

/// A film with an orange mask and a toe. None has anything of the standard profile's model.
struct Film {
  const char* name;
  Light mask, gammas, speeds;
  double shoulder = 1e9;

  double transmittance(double light, int layer, double stops) const {
    const double exposure = speeds[layer] * light * std::exp2(stops);
    return std::pow(10, -mask[layer]) * std::pow((1 + exposure) / (1 + exposure / shoulder), -gammas[layer]);
  }
};

constexpr Film films[] = {
    {"steepest in blue", {0.2, 0.55, 0.8}, {0.54, 0.62, 0.7}, {60, 60, 60}},
    {"steepest in red", {0.3, 0.6, 0.9}, {0.72, 0.62, 0.5}, {60, 60, 60}},
    {"layers far apart", {0.15, 0.45, 0.6}, {0.5, 0.7, 0.85}, {90, 90, 90}},
    {"in warm light", {0.25, 0.65, 0.95}, {0.58, 0.66, 0.61}, {80, 60, 42}},
    {"in cool light, with a shoulder", {0.1, 0.5, 0.7}, {0.66, 0.55, 0.74}, {45, 60, 70}, 900}};

/// Gives the chroma in L*a*b* of sRGB levels.
double chromaOf(const Light& levels) {
  Light light;
  std::ranges::transform(levels, light.begin(), [](double level) { return std::pow(level, 2.2); });
  const auto mix = [&](double red, double green, double blue) {
    const double value = (red * light[0] + green * light[1] + blue * light[2]) / (red + green + blue);
    return value > 0.008856 ? std::cbrt(value) : 7.787 * value + 16 / 116.0;
  };
  const double x = mix(0.4124, 0.3576, 0.1805), y = mix(0.2126, 0.7152, 0.0722),
               z = mix(0.0193, 0.1192, 0.9505);
  return std::hypot(500 * (x - y), 200 * (y - z));
}

class NegativeChart : public RoadTest {
 protected:
  template <class Sample>
  void expectPhotograph(const Film& film, double stops, double sourceGamma) {
    SCOPED_TRACE(testing::Message() << film.name << ", " << 8 * sizeof(Sample) << " bits, gamma "
                                    << sourceGamma << ", stops " << stops);
    constexpr double top = std::numeric_limits<Sample>::max();
    RunOrder order = orderFor(paint<Sample>(width, height, 3, [&](int x, int y, int layer) {
      if (x < holder || x >= width - holder) return 0.0;
      const double light = chart[y / side * columns + (x - holder) / side][layer];
      return std::pow(film.transmittance(light, layer, stops), 1 / sourceGamma) * top + 0.5;
    }));
    order.image.info.gamma = sourceGamma;
    order.image.mode.negative = true;
    order.records.films[filmChoiceOf(order.frame)] = factoryFilms().front().curves;
    PreviewGeometry geometry;
    geometry.area = {0, 0, width, height};
    geometry.shown = order.frame.scanRect();
    order.frame = measureFilm(order, loadPreview(order, geometry, {}, progress_));

    const Image<Sample> positive = run<Sample>(order);
    const auto patch = [&](int index) {
      Light levels;
      for (int channel = 0; channel < 3; ++channel) {
        levels[channel] = sampleAt(positive, holder + index % columns * side + side / 2,
                                   index / columns * side + side / 2, channel) /
                          top;
      }
      return levels;
    };
    // With 8 bits, the two lightest greys may lie only two levels of blue apart, and each changes the hue.
    constexpr double mostChroma = sizeof(Sample) == 1 ? 6 : 5;
    constexpr int red = 8, firstGrey = 2 * columns, lastGrey = 3 * columns - 1;
    for (int grey = firstGrey; grey <= lastGrey; ++grey) {
      EXPECT_LT(chromaOf(patch(grey)), mostChroma) << "patch " << grey;
      EXPECT_GT(patch(grey)[1], grey > firstGrey ? patch(grey - 1)[1] + 0.05 : -1);
    }
    EXPECT_LT(patch(firstGrey)[1], 0.1);
    EXPECT_GT(patch(lastGrey)[1], 0.9);
    EXPECT_GT(patch(red)[0], 3 * patch(red)[1]);
  }
};

TEST_F(NegativeChart, BlackAndWhiteFilmIsGreyInAnyLight) {
  RunOrder order = orderFor(noise<std::uint8_t>(width, height));
  order.image.mode.negative = true;
  order.frame.filmProfileId = monochromeFilmId;
  order.records.films[filmChoiceOf(order.frame)] = factoryFilms().back().curves;
  PreviewGeometry geometry;
  geometry.area = {0, 0, width, height};
  geometry.shown = order.frame.scanRect();
  order.frame = measureFilm(order, loadPreview(order, geometry, {}, progress_));
  const auto positive = run<std::uint8_t>(order);
  EXPECT_TRUE(std::ranges::equal(positive.view().plane(7, 0), positive.view().plane(7, 2)));
}

TEST_F(NegativeChart, ComesBackNeutralAtEveryExposureAndDepthInSpiteOfItsHolder) {
  for (const Film& film : films) {
    for (const double stops : {-1, 0, 1, 2}) {
      expectPhotograph<std::uint8_t>(film, stops, 2.2);
      expectPhotograph<std::uint16_t>(film, stops, 2.2);
      expectPhotograph<std::uint16_t>(film, stops, 1);
    }
  }
}

}  // namespace
