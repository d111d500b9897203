#include "settings/device_description.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int firstStep = 50, largestEnlargement = 5, stepLimit = 16384;

}  // namespace

DeviceDescription describeDevice(const PictureFacts& picture) {
  const int yResolution =
      picture.heightInches > 0 ? int(std::lround(picture.height / picture.heightInches)) : picture.resolution;
  DeviceDescription device;
  device.width = picture.widthInches;
  device.height = picture.heightInches;
  device.pictureResolution = picture.resolution;
  device.resolutions = resolutionSteps(picture.resolution, yResolution);
  device.scale.highest = int(std::max(picture.resolution, yResolution) * 1000.0 / device.resolutions.back());
  device.isGrey = !picture.isColor;
  device.isHighBit = picture.isSixteenBit;
  device.hasInfrared = picture.hasInfrared;
  return device;
}

std::vector<int> resolutionSteps(int xResolution, int yResolution) {
  const int own = std::clamp(std::max(xResolution, yResolution), 1, 65535);
  std::vector<int> steps{std::clamp(xResolution, 1, firstStep)};
  if (own <= firstStep) return steps;
  int doubled = 2 * steps.front();
  const auto doubleUpTo = [&](int last) {
    for (; doubled < last; doubled *= 2) {
      if (doubled > steps.back()) steps.push_back(doubled);
    }
    steps.push_back(last);
  };
  doubleUpTo(own);
  if (largestEnlargement * own < stepLimit) doubleUpTo(largestEnlargement * own);
  return steps;
}

FrameSurroundings frameSurroundingsOf(const DeviceDescription& device) {
  return {.imageWidth = device.width,
          .imageHeight = device.height,
          .imageResolution = device.pictureResolution,
          .infrared = device.hasInfrared};
}
