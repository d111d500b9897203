#include "sharpen/ui/descreen_controls.h"

#include "platform/string_table.h"
#include "settings/preferences.h"
#include "sharpen/descreen/descreening.h"
#include "sharpen/descreen/screen_detector.h"
#include "sharpen/filter_settings.h"
#include "sharpen/ui/sharpen_items.h"
#include "widgets/controls/help_button.h"
#include "workbench/detail/detail_geometry.h"

namespace {

using namespace sharpenItem;

constexpr int highestFrequency = 9999, guideTopic = 308;
constexpr int detectionSide = 400;

int limitedFrequency(int linesPerInch, const PictureFacts& picture) {
  const DeviceDescription device = describeDevice(picture);
  return clampScreenFrequency(linesPerInch,
                              {device.width, device.height, device.resolutions, device.scale.lowest,
                               device.scale.highest, device.pictureResolution});
}

Node screenListOf(FrameEdit& edit, const PictureFacts& picture) {
  const std::vector<std::string> entries{"<Benutzerdefiniert>", "Tageszeitung (85 lpi)", "Magazin (133 lpi)",
                                         "Kunstdruck (175 lpi)"};
  const auto get = [entries, &picture](const FrameSettings& frame) {
    for (int i = 1; i < std::ssize(entries); ++i)
      if (limitedFrequency(parseScreenFrequencyText(entries[i]), picture) == frame.inputScreen) return i;
    return 0;
  };
  const auto set = [entries, &picture](FrameSettings& frame, int entry) {
    if (entry > 0) chooseScreenFrequency(frame, parseScreenFrequencyText(entries[entry]), picture);
  };
  return combo(screenList, entries).bound(edit, get, set);
}

Node screenRow(FrameEdit& edit, const Workbench& workbench) {
  const auto isInch = [&workbench] {
    return workbench.preferences().General_Measure_Units == MeasureUnit::inch;
  };
  const auto factor = [=] { return isInch() ? 1 : 2.54; };
  const auto get = [=](const FrameSettings& frame) { return int(std::lround(frame.inputScreen / factor())); };
  const auto set = [=, &workbench](FrameSettings& frame, int shown) {
    chooseScreenFrequency(frame, int(shown * factor()), workbench.picture());
  };
  const auto unit = [=](const FrameSettings&) {
    return std::string(stringText(isInch() ? Text::unitLpi : Text::unitLpcm));
  };
  return row({label("Raster:"), number(screenNumber, 1, highestFrequency).bound(edit, get, set),
              unitButton(screenUnit, stringText(Text::unitLpcm)).showing(edit, unit), space(),
              helpButton(guide, guideTopic)});
}

}  // namespace

Node descreenGroup(FrameEdit& edit, const Workbench& workbench) {
  const auto keepsBoth = [](const FrameSettings& frame) {
    return frame.descreenKeepEdges && frame.descreenKeepText;
  };
  const auto isIntensive = [](const FrameSettings& frame) { return frame.descreenFlag == 0; };
  const auto setIntensive = [](FrameSettings& frame, bool on) { frame.descreenFlag = !on; };
  return group(
      "Parameter für Entrasterung",
      {row({label("Vorlage:"), screenListOf(edit, workbench.picture())}), screenRow(edit, workbench),
       table({row({check(detectsScreen, "Raster erkennen"),
                   check(intensive, "intensives Moiré")
                       .bound(edit, isIntensive, setIntensive)
                       .enabledWhen(edit,
                                    [](const FrameSettings& frame) { return !frame.descreenKeepEdges; })}),
              row({check(keepsEdges, "Kanten erh.").bound(edit, &FrameSettings::descreenKeepEdges),
                   check(keepsText, "Text erh.")
                       .bound(edit, &FrameSettings::descreenKeepText)
                       .enabledWhen(edit, &FrameSettings::descreenKeepEdges)})}),
       row({label("Adaption:"),
            slider(adaptation, 1, 100).byDefault(50).bound(edit, &FrameSettings::descreenAdaptation)})
           .enabledWhen(edit, &FrameSettings::descreenKeepEdges),
       row({label("Sensitivität:"),
            slider(sensitivity, 1, 100).byDefault(50).bound(edit, &FrameSettings::descreenSensitivity)})
           .enabledWhen(edit, keepsBoth)});
}

void chooseScreenFrequency(FrameSettings& frame, int linesPerInch, const PictureFacts& picture) {
  frame.inputScreen = toShort(setScreenFrequency(frame, limitedFrequency(linesPerInch, picture)));
  frame.descreenValueA = frame.resolution;
}

std::function<std::optional<double>(Progress&)> screenDetectionAt(DoublePoint place,
                                                                  const Workbench& workbench) {
  FrameSettings frame = workbench.frame();
  frame.resolution = toShort(DescreenSettings(frame, describeDevice(workbench.picture())).resolution);
  frame.scaleX = frame.scaleY = 100;
  frame.keepPixelCount = frame.adaptiveContrastOn = 0;
  frame.defectRemovalMode = DefectRemovalMode::off;
  pickFilterMode(frame, EblFilterMode::none);
  const DetailGeometry geometry(frame, workbench.picture());
  frame = geometry.frameOf(geometry.viewAround(place, {detectionSide, detectionSide}), frame);
  return [frame, road = workbench.road(),
          folder = workbench.preferences().General_Scratch_Disk](Progress& progress) {
    Rows rows = road(frame, progress);
    const int resolution = int(rows->format().xResolution);
    return detectScreen(std::move(rows), resolution, folder, progress);
  };
}
