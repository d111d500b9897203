#include "mainwindow/assistant/assistant_steps.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/frame_size.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/controls/number_field.h"
#include "workbench/correction_dialog.h"

namespace {

enum OutputSizeItem {
  screenRuling = 1256,
  outputWidth = 1257,
  outputHeight = 1258,
  rulingUnit = 1259,
  sizeUnit = 1260
};
constexpr int outputSizeTips = 1546, outputSizePosition = 20;
constexpr double largestNumber = 999999;
constexpr int fieldWidth = 64;

class OutputSizeDialog : public CorrectionDialog {
 public:
  explicit OutputSizeDialog(MainWorkbench& workbench)
      : CorrectionDialog(workbench, {.title = stringText(Text::outputSizeTitle),
                                     .tips = outputSizeTips,
                                     .position = outputSizePosition}),
        bench_(workbench),
        beforeTyping_(workbench.frame()) {
    setContent(column({
        table({row({label("Raster"), space(), field(screenRuling, SizeField::screenRuling),
                    unit(rulingUnit, rulingUnitText)}),
               row({label("Ausgabe"), label("x:"), field(outputWidth, SizeField::outputWidth),
                    unit(sizeUnit, sizeUnitText)}),
               row({space(), label("y:"), field(outputHeight, SizeField::outputHeight)})}),
        row({space(), button(cancelCommand, "Abbrechen"), defaultButton(okCommand, "OK")}),
    }));
  }

 private:
  FrameSize sizeOf(const FrameSettings& frame) const {
    return {frame, bench_.session().device(), unitsOf(bench_.preferences()), bench_.sizeLocks()};
  }

  Node field(OutputSizeItem id, SizeField which) {
    const auto followUnit = [=, this](QWidget& control) {
      control.setFixedWidth(fieldWidth);
      edit().watch(control, [=, this, &control](const FrameSettings& frame) {
        const FrameSize size = sizeOf(frame);
        control.setEnabled(size.isEditable(which));
        if (std::exchange(decimals_[id], size.decimals(which)) != size.decimals(which))
          static_cast<CblNumberField&>(control).setRange(0, largestNumber, size.decimals(which));
      });
    };
    const auto enter = [=, this](FrameSettings& frame, double typed) {
      FrameSize size = sizeOf(beforeTyping_);
      size.enter(which, typed);
      frame = size.frame();
    };
    return number(id, 0, largestNumber)
        .with(followUnit)
        .bound(
            edit(), [=, this](const FrameSettings& frame) { return sizeOf(frame).shown(which); }, enter);
  }

  Node unit(OutputSizeItem id, std::string (*text)(const SizeUnits&)) {
    return unitButton(id, {}).showing(
        edit(), [=, this](const FrameSettings&) { return text(unitsOf(bench_.preferences())); });
  }

  void onChangeStart(int id) override {
    beforeTyping_ = frame();
    CorrectionDialog::onChangeStart(id);
  }

  void onCommand(int id) override {
    if (id == sizeUnit) bench_.editPreferences(chooseNextSizeUnit);
    if (id == rulingUnit) {
      bench_.editPreferences([](PreferencesRecord& preferences) {
        preferences.General_Measure_Units_I = !preferences.General_Measure_Units_I;
      });
    }
    CorrectionDialog::onCommand(id);
  }

  MainWorkbench& bench_;
  /// Each digit starts from here, so that "1" on the way to "120" leaves no trace.
  FrameSettings beforeTyping_;
  std::map<OutputSizeItem, int> decimals_;
};

}  // namespace

void runOutputSizeDialog(MainWorkbench& workbench) {
  OutputSizeDialog(workbench).runModal();
}
