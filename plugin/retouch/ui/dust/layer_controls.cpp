#include "retouch/ui/dust/layer_controls.h"

#include "platform/string_table.h"
#include "retouch/defect_layers.h"

namespace {

using namespace dustItem;
using Layer = DefectRemovalSettings;

enum Panel { scratchTypes = 1633, orientations = 1617 };
enum Number {
  thresholdNumber = 1601,
  infraredExtentNumber = 1643,
  detectionNumber = 1595,
  sizeNumber = 1594,
  intensityNumber = 1592,
  extentNumber = 1593,
  lengthNumber = 1609,
  widthNumber = 1608,
  contrastNumber = 1610,
  continuityNumber = 1611,
};

class LayerControls {
 public:
  LayerControls(Edit<Layer>& layer, bool isInfrared, std::function<bool()> isExpert)
      : layer_(layer), isInfrared_(isInfrared), isExpert_(std::move(isExpert)) {}

  Nodes infraredRows() const {
    const auto set = [](Layer& layer, bool isOn) {
      layer.infraredRemoval = isOn;
      layer.softwareRemoval = !isOn;
      if (isOn) layer.elongatedScratches = 0;
    };
    constexpr auto on = &Layer::infraredRemoval;
    return {switchOf(infraredRemoval, "iKPR", on, set),
            value(stringText(Text::dustDetection), infraredThreshold, thresholdNumber, 1, 20,
                  &Layer::infraredThreshold)
                .shownWhen(layer_, on),
            value(stringText(Text::dustDefectSize), infraredExtent, infraredExtentNumber, 1, 10,
                  &Layer::infraredExtent)
                .shownWhen(layer_, forExperts(on))};
  }

  Nodes softwareRows() const {
    const auto set = [isInfrared = isInfrared_, isExpert = isExpert_](Layer& layer, bool isOn) {
      layer.softwareRemoval = isOn;
      if (!isOn && !isInfrared) (isExpert() ? layer.elongatedScratches : layer.softwareRemoval) = 1;
      layer.infraredRemoval = !usesSoftwareRemoval(layer);
    };
    constexpr auto on = &Layer::softwareRemoval;
    const auto type = [&](int id, const char* text, DefectType choice) {
      return radio(id, text).chooses(layer_, &Layer::defectType, choice);
    };
    return {switchOf(softwareRemoval, stringText(Text::dustRemoval), on, set),
            row({label("Defekt-Typ:"), type(allDefects, "Alle", DefectType::all),
                 type(whiteDefects, "Weiß", DefectType::white),
                 type(blackDefects, "Schwarz", DefectType::black), space()})
                .shownWhen(layer_, on),
            value(stringText(Text::dustDetection), detection, detectionNumber, 1, 100, &Layer::detection)
                .shownWhen(layer_, on),
            value(stringText(Text::dustDefectSize), defectSize, sizeNumber, 1, 12, &Layer::defectSize)
                .shownWhen(layer_, on),
            value("Intensität:", intensity, intensityNumber, 1, 100, &Layer::intensity).shownWhen(layer_, on),
            value("Ausdehnung:", correctionExtent, extentNumber, 0, 4, &Layer::correctionExtent)
                .shownWhen(layer_, forExperts(on))};
  }

  Nodes scratchRows() const {
    const auto set = [isInfrared = isInfrared_](Layer& layer, bool isOn) {
      layer.elongatedScratches = isOn;
      if (!isOn && !isInfrared) layer.softwareRemoval = 1;
      layer.infraredRemoval = !usesSoftwareRemoval(layer);
    };
    const auto on = forExperts(&Layer::elongatedScratches);
    const auto type = [&](int id, const char* text, int choice) {
      return radio(id, text).chooses(layer_, &Layer::scratchType, choice);
    };
    const auto direction = [&](int id, const char* text, ScratchOrientation choice) {
      return radio(id, text).chooses(layer_, &Layer::scratchOrientation, choice);
    };
    const auto isOffered = [isExpert = isExpert_](const Layer&) { return isExpert(); };
    return {
        switchOf(elongatedScratches, "Längliche Kratzer", &Layer::elongatedScratches, set)
            .shownWhen(layer_, isOffered),
        row({label("Defekt-Typ:"), panel(scratchTypes, {row({type(whiteScratches, "Weiß", 1),
                                                             type(blackScratches, "Schwarz", 0), space()})})})
            .shownWhen(layer_, on),
        row({label("Orientierung:"),
             panel(orientations,
                   {row({direction(horizontal, "Horizontal", ScratchOrientation::horizontal),
                         direction(vertical, "Vertikal", ScratchOrientation::vertical), space()})})})
            .shownWhen(layer_, on),
        value("Länge:", scratchLength, lengthNumber, 5, 200, &Layer::scratchLength).shownWhen(layer_, on),
        value("Breite:", scratchWidth, widthNumber, 1, 10, &Layer::scratchWidth).shownWhen(layer_, on),
        value("Kontrast:", scratchContrast, contrastNumber, 1, 50, &Layer::scratchContrast)
            .shownWhen(layer_, on),
        value("Kontinuität:", scratchContinuity, continuityNumber, 0, 10, &Layer::scratchContinuity)
            .shownWhen(layer_, on)};
  }

 private:
  using Flag = std::uint8_t Layer::*;

  Node switchOf(int id, const std::string& text, Flag flag, std::function<void(Layer&, bool)> set) const {
    return check(id, text).bound(
        layer_, [flag](const Layer& layer) { return layer.*flag != 0; }, set);
  }

  template <class Field>
  Node value(const std::string& name, int id, int numberId, int least, int most, Field field) const {
    const int usual = initDefectRemovalSettings(1, isInfrared_).*field;
    return row(
        {label(name), slider(id, least, most).byDefault(usual).bound(layer_, field), number(numberId)});
  }

  std::function<bool(const Layer&)> forExperts(Flag flag) const {
    return [flag, isExpert = isExpert_](const Layer& layer) { return layer.*flag && isExpert(); };
  }

  Edit<Layer>& layer_;
  bool isInfrared_;
  std::function<bool()> isExpert_;
};

}  // namespace

Node defectLayerControls(Edit<Layer>& layer, bool isInfrared, const std::function<bool()>& isExpert) {
  const LayerControls controls(layer, isInfrared, isExpert);
  Nodes rows = isInfrared ? controls.infraredRows() : Nodes{};
  for (const Nodes& more : {controls.softwareRows(), controls.scratchRows()})
    rows.insert(rows.end(), more.begin(), more.end());
  return column(rows);
}

void keepOneKindOfRemoval(Layer& layer, bool isInfrared) {
  layer.elongatedScratches = 0;
  if (!isInfrared) layer.softwareRemoval = 1;
  layer.infraredRemoval = !layer.softwareRemoval;
}
