#include "session/host_colors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/numbers/hue.h"

namespace {

enum class Service : std::int16_t { choose = 0, convert = 1 };
using Components = std::array<int, 4>;
constexpr int full = 255;

std::optional<ColorServicesInfo> askHost(const HostFacts& host, Service service, HostColorSpace from,
                                         HostColorSpace to, const Components& components) {
  ColorServicesInfo request{};
  request.infoSize = sizeof request;
  request.selector = std::int16_t(service);
  request.sourceSpace = std::int16_t(from);
  request.resultSpace = std::int16_t(to);
  std::ranges::copy(components, request.colorComponents);
  if (!host.colorServices || host.colorServices(&request) != 0) return std::nullopt;
  return request;
}

std::optional<ColorServicesInfo> convertRgb(const HostFacts& host, RgbColor color, HostColorSpace to) {
  return askHost(host, Service::convert, HostColorSpace::rgb, to, {color.red, color.green, color.blue, 0});
}

std::uint8_t complement(int value) {
  return std::uint8_t(full - value);
}

RgbColor rgbOf(const ColorServicesInfo& answer) {
  const auto* parts = answer.colorComponents;
  return {std::uint8_t(parts[0]), std::uint8_t(parts[1]), std::uint8_t(parts[2])};
}

int rounded(double value) {
  return int(value + 0.5);
}

}  // namespace

HslReading hostHueScale(const HostFacts& host, RgbColor color) {
  // Hosts count hues in different units; cyan is half way round in all of them.
  const auto cyan = convertRgb(host, {0, full, full}, HostColorSpace::hsl);
  const auto answer = convertRgb(host, color, HostColorSpace::hsl);
  if (cyan && answer && cyan->colorComponents[0] > 0) {
    const auto* parts = answer->colorComponents;
    return {rounded(parts[0] * 180.0 / cyan->colorComponents[0]), rounded(parts[1] * 100.0 / full),
            rounded(parts[2] * 100.0 / full)};
  }
  const HslColor own = colorToHueSaturation({color.red / 255.0, color.green / 255.0, color.blue / 255.0});
  return {rounded(own.hue * 360), rounded(own.saturation * 100), rounded(own.lightness * 100)};
}

HostInks hostRgbToCmyk(const HostFacts& host, RgbColor color) {
  const auto answer = convertRgb(host, color, HostColorSpace::cmyk);
  if (!answer) return {{complement(color.red), complement(color.green), complement(color.blue), 0}};
  HostInks reading{.isOutOfGamut = answer->gamutInfoValid && !answer->inGamut};
  std::ranges::transform(answer->colorComponents, reading.inks.begin(), complement);
  return reading;
}

RgbColor hostCmykToRgb(const HostFacts& host, const std::array<std::uint8_t, 4>& inks) {
  Components components{};
  std::ranges::transform(inks, components.begin(), complement);
  const auto answer = askHost(host, Service::convert, HostColorSpace::cmyk, HostColorSpace::rgb, components);
  return answer ? rgbOf(*answer) : RgbColor{complement(inks[0]), complement(inks[1]), complement(inks[2])};
}

std::optional<RgbColor> pickHostColor(const HostFacts& host, RgbColor color) {
  const auto answer = askHost(host, Service::choose, HostColorSpace::rgb, HostColorSpace::rgb,
                              {color.red, color.green, color.blue, 0});
  return answer ? std::optional(rgbOf(*answer)) : std::nullopt;
}

ChromaHue labToChromaHue(int a, int b) {
  const double degrees = std::atan2(b, a) * 180 / std::numbers::pi;
  return {int(std::hypot(a, b)), int(degrees < 0 ? degrees + 360 : degrees)};
}
