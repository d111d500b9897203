#include <cmath>

#include "mainwindow/options/options_page.h"
#include "mainwindow/options/options_subdialog.h"
#include "platform/string_table.h"
#include "settings/middle_factors.h"
#include "workbench/correction_dialog.h"

namespace {

enum MiddleFactorItem {
  lighten = 1163,
  darken = 1164,
  lightenNumber = 1165,
  darkenNumber = 1166,
  resetFactors = 1167
};
constexpr int middleFactorTips = 223, middleFactorPosition = 6;

class MiddleFactorDialog : public OptionsSubdialog {
 public:
  MiddleFactorDialog(QWidget* owner, OptionsEdit& options)
      : OptionsSubdialog(owner, stringText(Text::middleFactorTitle), options) {
    const NumberScale negative{-100, 0, 0, [](int place) { return -place; },
                               [](double number) { return int(-number); }};
    build(column({row({label("Dunkle Bilder"),
                       slider(lighten, 0, 100).byDefault(-usualLightenFactor).atLeast(140),
                       factor(number(lightenNumber, negative), usualLightenFactor,
                              &PreferencesRecord::Auto_MiddleFactor_Light)}),
                  row({label("Helle Bilder"), slider(darken, 0, 100).byDefault(usualDarkenFactor),
                       factor(number(darkenNumber), usualDarkenFactor,
                              &PreferencesRecord::Auto_MiddleFactor_Shadow)}),
                  correctionButtons(resetFactors)}),
          middleFactorTips, middleFactorPosition);
    showEffect();
  }

 private:
  Node factor(const Node& field, int usual, float PreferencesRecord::*offset) const {
    return field.bound(
        options_, [=](const PreferencesRecord& options) { return usual + int(std::lround(options.*offset)); },
        [=](PreferencesRecord& options, int shown) { options.*offset = float(shown - usual); });
  }

  void showEffect() const {
    if (const auto& run = options_.links().runImageAutomatic) run();
  }

  void onCommand(int id) override {
    if (id == resetFactors) {
      options_.change([](PreferencesRecord& options) {
        options.Auto_MiddleFactor_Light = options.Auto_MiddleFactor_Shadow = 0;
      });
    }
    if (id >= lighten && id <= resetFactors) showEffect();
    OptionsSubdialog::onCommand(id);
  }
};

}  // namespace

void runMiddleFactorDialog(QWidget* owner, OptionsEdit& options) {
  MiddleFactorDialog(owner, options).runModal();
}
