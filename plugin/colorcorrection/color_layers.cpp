#include "colorcorrection/color_layers.h"

#include <algorithm>
#include <span>

#include "colorcorrection/sector_grid.h"
#include "colorcorrection/stored_mask.h"
#include "platform/record_text.h"

namespace {

std::span<const ColorLayer> usedLayers(const ColorLayerSet& set) {
  return std::span(set.layers).first(std::clamp<std::size_t>(set.count, 1, set.layers.size()));
}

int currentIndex(const ColorLayerSet& set) {
  return std::clamp<int>(set.current, 1, int(usedLayers(set).size())) - 1;
}

void addMaskNames(const auto& layers, std::vector<std::string>& names) {
  for (const auto& layer : layers) {
    if (layer.maskName[0] != 0) names.push_back(textFromField(layer.maskName));
  }
}

}  // namespace

ColorLayer& currentLayer(ColorLayerSet& set) {
  return set.layers[currentIndex(set)];
}

const ColorLayer& currentLayer(const ColorLayerSet& set) {
  return set.layers[currentIndex(set)];
}

void addLayer(ColorLayerSet& set) {
  if (set.count >= std::ssize(set.layers)) return;
  set.current = ++set.count;
  currentLayer(set) = {.enabled = 1, .kind = SelectiveKind::sixSectors};
}

void deleteCurrentLayer(ColorLayerSet& set) {
  if (set.count < 2) return;
  std::shift_left(set.layers.begin() + currentIndex(set), set.layers.end(), 1);
  set.layers.back() = {};
  set.current = std::min(set.current, --set.count);
}

void moveCurrentLayer(ColorLayerSet& set, int direction) {
  const int target = currentIndex(set) + direction;
  if (target < 0 || target >= std::ssize(usedLayers(set))) return;
  std::swap(currentLayer(set), set.layers[target]);
  set.current = std::int16_t(target + 1);
}

void copyCurrentLayerToFrame(FrameSettings& frame) {
  const ColorLayer& layer = currentLayer(frame.colorLayers);
  frame.selectiveKind = layer.kind;
  frame.cm6Gains = layer.sixSectorValues;
  frame.cm12Values = layer.twelveSectorValues;
  textToField(textFromField(layer.maskName), frame.maskName);
}

bool hasSelectiveCorrection(const FrameSettings& frame) {
  const auto acts = [](const ColorLayer& layer) { return !gridOfLayer(layer).isEmpty(); };
  return frame.sixColorShift != decltype(frame.sixColorShift)() ||
         std::ranges::any_of(usedLayers(frame.colorLayers), acts);
}

void renameMasks(FrameSettings& frame, const std::function<std::string(const std::string& name)>& nameFor) {
  const auto rename = [&](auto& layer) {
    if (const std::string name = textFromField(layer.maskName); !name.empty())
      textToField(nameFor(name), layer.maskName);
  };
  std::ranges::for_each(frame.colorLayers.layers, rename);
  std::ranges::for_each(frame.defectSettings.layers, rename);
  rename(frame);
}

bool keepMasks(FrameSettings frame, TaggedRecordFile& picture, const TaggedRecordFile& offered) {
  bool areKept = true;
  renameMasks(frame, [&](const std::string& name) {
    areKept &= keepMask(picture, offered, name);
    return name;
  });
  return areKept;
}

std::vector<std::string> dustMaskNames(const FrameList& frames) {
  std::vector<std::string> names;
  for (const FrameSettings& frame : frames) {
    const std::span layers(frame.defectSettings.layers);
    addMaskNames(layers.first(std::min<std::size_t>(frame.defectSettings.layerCount, layers.size())), names);
  }
  return names;
}

std::vector<std::string> layerMaskNames(const FrameList& frames) {
  std::vector<std::string> names;
  for (const FrameSettings& frame : frames) addMaskNames(usedLayers(frame.colorLayers), names);
  return names;
}
