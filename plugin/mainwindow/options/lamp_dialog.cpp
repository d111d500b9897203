#include "mainwindow/options/options_page.h"
#include "mainwindow/options/options_subdialog.h"
#include "platform/string_table.h"
#include "workbench/correction_dialog.h"

namespace {

struct Lamp {
  const char* art;
  int slider, number;
  std::int16_t PreferencesRecord::*lightness;
};
constexpr std::array<Lamp, 4> lamps{{
    {"lamp", 1155, 1162, &PreferencesRecord::Special_Lamp_Lighness_Main},
    {"channel-red", 1154, 1159, &PreferencesRecord::Special_Lamp_Lighness_Red},
    {"channel-green", 1157, 1160, &PreferencesRecord::Special_Lamp_Lighness_Green},
    {"channel-blue", 1158, 1161, &PreferencesRecord::Special_Lamp_Lighness_Blue},
}};
constexpr int resetLamps = 1152;
constexpr int lampTips = 222, lampPosition = 5;

class LampControlDialog : public OptionsSubdialog {
 public:
  LampControlDialog(QWidget* owner, OptionsEdit& options)
      : OptionsSubdialog(owner, stringText(Text::lampTitle), options) {
    Nodes rows;
    for (std::size_t index = offered().mainLamp ? 0 : 1; index < lamps.size(); ++index) {
      const Lamp& lamp = lamps[index];
      rows.push_back(row({picture(0, lamp.art, 16),
                          slider(lamp.slider, offered().dimmestLamp, offered().brightestLamp)
                              .byDefault(offered().usualLamps[index])
                              .bound(options_, lamp.lightness),
                          number(lamp.number)}));
    }
    rows.push_back(correctionButtons(resetLamps));
    build(column(rows), lampTips, lampPosition);
  }

 private:
  const ScannerOptions& offered() const { return options_.device().options; }

  void onCommand(int id) override {
    if (id != resetLamps) return OptionsSubdialog::onCommand(id);
    options_.change([this](PreferencesRecord& options) {
      for (std::size_t index = 0; index < lamps.size(); ++index)
        options.*lamps[index].lightness = offered().usualLamps[index];
    });
  }
};

}  // namespace

void runLampControlDialog(QWidget* owner, OptionsEdit& options) {
  LampControlDialog(owner, options).runModal();
}
