#include "imagefiles/ui/type_options.h"

#include <algorithm>
#include <array>

#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "widgets/windows/hints.h"

namespace {

Node closingButtons(const std::string& cancelText) {
  return row({space(), button(cancelCommand, cancelText), defaultButton(okCommand, "OK")});
}

constexpr std::array<std::int16_t, 10> jpegQualities = {10, 30, 50, 65, 75, 80, 85, 90, 93, 95};

std::int16_t jpegQualityForStep(int step) {
  return jpegQualities.at(std::size_t(step - 1));
}

int jpegStepForQuality(int quality) {
  constexpr int usualStep = 8;
  const auto found = std::ranges::find(jpegQualities, quality);
  return found == jpegQualities.end() ? usualStep : int(found - jpegQualities.begin()) + 1;
}

/// What the dialog shows of `JPEGOptions`.
struct JpegChoice {
  enum Coding { baseline, optimised, progressive };
  int step;
  Coding coding;

  explicit JpegChoice(const JPEGOptions& stored)
      : step(jpegStepForQuality(stored.quality)),
        coding(stored.baseline    ? baseline
               : stored.optimised ? optimised
                                  : progressive) {}
  JPEGOptions options() const {
    return {.quality = jpegQualityForStep(step),
            .baseline = coding == baseline,
            .optimised = coding == optimised,
            .progressive = coding == progressive};
  }
};

Node jpegOptions(Edit<JpegChoice>& edit) {
  enum Item { qualityStep = 1477, stepNumber = 1478, baseline = 1482, optimised = 1483, progressive = 1484 };
  const auto coding = [&](Item id, const char* text, JpegChoice::Coding value) {
    return radio(id, text).chooses(edit, &JpegChoice::coding, value);
  };
  const Node quality = slider(qualityStep, 1, int(jpegQualities.size()))
                           .bound(edit, &JpegChoice::step)
                           .byDefault(jpegStepForQuality(JPEGOptions().quality));
  return column({group("Bild", {row({label("Qualität:"), quality, number(stepNumber)})}),
                 group("Format", {coding(baseline, "Baseline (Standard)", JpegChoice::baseline),
                                  coding(optimised, "Baseline optimiert", JpegChoice::optimised),
                                  coding(progressive, "Mehrere Durchgänge (progressives JPEG)",
                                         JpegChoice::progressive)}),
                 closingButtons("Abbrechen")});
}

Node jpeg2000Sizes(Edit<JPEG2000Options>& edit) {
  enum Item {
    qualityStep = 1446,
    byRatio = 1447,
    ratio = 1448,
    byFileSize = 1449,
    fileSize = 1450,
    byQuality = 1453,
    qualityNumber = 1454,
    ratioUnit = 1455,
    fileSizeUnit = 1456
  };
  constexpr int perStep = 5;
  const NumberScale steps{.minimum = perStep,
                          .maximum = 100,
                          .numberFromSlider = [](int step) { return step * perStep; },
                          .sliderFromNumber = [](double quality) { return qRound(quality / perStep); }};
  const auto modeRow = [&](Item id, const char* text, int mode, const Node& value, const Node& beside) {
    const auto isChosen = [mode](const JPEG2000Options& options) { return options.lossyMode == mode; };
    return row({radio(id, text).chooses(edit, &JPEG2000Options::lossyMode, mode),
                value.enabledWhen(edit, isChosen), beside.enabledWhen(edit, isChosen)});
  };
  return group(
      "Größe",
      {modeRow(byQuality, "Qualität", 1,
               slider(qualityStep, 1, 100 / perStep).byDefault(JPEG2000Options().quality / perStep),
               number(qualityNumber, steps).bound(edit, &JPEG2000Options::quality)),
       modeRow(byRatio, "Kompressionsverhältnis", 2,
               number(ratio, 1, 9'999).bound(edit, &JPEG2000Options::ratio), label(ratioUnit, "zu 1")),
       modeRow(byFileSize, "Dateigröße", 3,
               number(fileSize, 1, 9'999'999).bound(edit, &JPEG2000Options::fileSizeKB),
               label(fileSizeUnit, "kB"))});
}

Node jpeg2000Options(Edit<JPEG2000Options>& edit) {
  enum Item { lossless = 1451, lossy = 1452 };
  return column(
      {group("Kompression",
             {radio(lossless, "Verlustfreie Kompression").chooses(edit, &JPEG2000Options::lossless, true),
              radio(lossy, "Verlustbehaftete Kompression").chooses(edit, &JPEG2000Options::lossless, false)}),
       jpeg2000Sizes(edit).enabledWhen(edit,
                                       [](const JPEG2000Options& options) { return !options.lossless; }),
       closingButtons("Abbrechen")});
}

Node dcsOptions(Edit<DCSOptions>& edit) {
  enum Item { singleFile = 1475, multiFile = 1476 };
  return column(
      {group("Dateiformat", {radio(singleFile, "Einzeldatei").chooses(edit, &DCSOptions::multiFile, false),
                             radio(multiFile, "Mehrfachdatei").chooses(edit, &DCSOptions::multiFile, true)}),
       closingButtons("Abbrechen")});
}

/// The answer is false, and the value as it was, when the user cancels.
template <class Value>
bool runOptionsDialog(QWidget* owner, int dialogId, const char* title, Node (*content)(Edit<Value>&),
                      Value& value) {
  Value edited = value;
  Edit<Value> edit(edited);
  CblDialog dialog(owner, title, content(edit));
  registerDialogToolTips(dialog, dialogId);
  if (dialog.runModal() != okCommand) return false;
  value = edited;
  return true;
}

}  // namespace

bool hasTypeOptions(EblSaveType type) {
  return type == EblSaveType::jpeg || type == EblSaveType::jpeg2000 || type == EblSaveType::dcs;
}

std::string describeTypeOptions(EblSaveType type, const WriterOptions& options) {
  const auto quality = [](int chosen, int best) {
    return "Qualität " + std::to_string(chosen) + " von " + std::to_string(best);
  };
  const JPEG2000Options& jpeg2000 = options.jpeg2000;
  if (type == EblSaveType::jpeg)
    return quality(jpegStepForQuality(options.jpeg.quality), int(jpegQualities.size()));
  if (type == EblSaveType::dcs) return options.dcs.multiFile ? "Mehrfachdatei" : "Einzeldatei";
  if (type != EblSaveType::jpeg2000) return {};
  if (jpeg2000.lossless) return "verlustfrei";
  if (jpeg2000.lossyMode == 1) return quality(jpeg2000.quality, 100);
  return jpeg2000.lossyMode == 2 ? std::to_string(jpeg2000.ratio) + " zu 1"
                                 : std::to_string(jpeg2000.fileSizeKB) + " kB";
}

bool openTypeOptionsDialog(QWidget* owner, EblSaveType type, WriterOptions& options) {
  enum Dialog { dcsDialog = 433, jpegDialog = 434, jpeg2000Dialog = 515 };
  if (type == EblSaveType::jpeg2000)
    return runOptionsDialog(owner, jpeg2000Dialog, "JPEG2000-Optionen", jpeg2000Options, options.jpeg2000);
  if (type == EblSaveType::dcs)
    return runOptionsDialog(owner, dcsDialog, "DCS-Optionen", dcsOptions, options.dcs);
  JpegChoice choice(options.jpeg);
  if (type != EblSaveType::jpeg || !runOptionsDialog(owner, jpegDialog, "JPEG-Optionen", jpegOptions, choice))
    return false;
  options.jpeg = choice.options();
  return true;
}
