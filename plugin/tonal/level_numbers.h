#pragma once

#include "imaging/bitmap.h"

// The tone dialogs show levels from 0 to 255 in the RGB model, and percent of ink in the CMY model.

constexpr int highestShownLevel(bool rgbModel) {
  return rgbModel ? 255 : 100;
}

constexpr int shownLevel(int level, bool rgbModel) {
  return rgbModel ? level : ((255 - level) * 200 + 255) / 510;
}

/// The nearest level, which is shown as this number again.
constexpr int levelOfShown(int number, bool rgbModel) {
  return rgbModel ? number : ((100 - number) * 255 + 50) / 100;
}

/// The ends of ranges, and fixpoints, take the darker of the two levels next to a percentage.
constexpr int limitOfShown(int number, bool rgbModel) {
  return rgbModel ? number : (100 - number) * 255 / 100;
}

/// What a reading of a grey frame shows: the mean of red, green and blue.
constexpr RgbColor asGrey(RgbColor color) {
  const auto grey = std::uint8_t((color.red + color.green + color.blue + 1) / 3);
  return {grey, grey, grey};
}
