#include <QAbstractButton>
#include <QPainter>
#include <algorithm>

#include "document/new_frames.h"
#include "mainwindow/options/option_sets.h"
#include "mainwindow/options/options_page.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "session/ui/color_picker.h"
#include "widgets/controls/help_button.h"
#include "widgets/controls/path_label.h"
#include "widgets/standard/choosers.h"
#include "widgets/windows/hints.h"
#include "workbench/preset_list.h"

namespace {

enum GeneralItem {
  colorModel = 1120,
  qualityFactor = 1122,
  softMask = 1123,
  gamma = 1127,
  highBitGamma = 1128,
  densitometerRadius = 1133,
  units = 1141,
  defaultSetting = 1157,
  reopen = 1158,
  interpolation = 1159,
  largePreview = 1160,
  realTime = 1161,
  optionSets = 1162,
  opensLightTable = 1163,
  launchViewer = 1164,
  keepSettings = 1165,
  previewLight = 1166,
  generalHelp = 1373,
  welcome = 1431,
  frameColor = 1432,
  chooseScratchFolder = 1509,
  scratchFolder = 1510,
  gammaForUnprocessed = 1580,
};
constexpr int generalTips = 341;
constexpr std::initializer_list<Text> colorModelTexts = {Text::modelRgb, Text::modelCmy},
                                      unitTexts = {Text::optionInch, Text::optionCm, Text::unitPica,
                                                   Text::unitPoint, Text::unitPixel},
                                      radiusTexts = {Text::radiusOnePixel, Text::radiusTwoPixels,
                                                     Text::radiusThreePixels},
                                      interpolationTexts = {Text::interpolationStandard,
                                                            Text::interpolationAntiAliased},
                                      lightTexts = {Text::dark, Text::off, Text::light};
constexpr double lowestGamma = 0.4, highestGamma = 3;

RgbColor frameColorOf(const PreferencesRecord& options) {
  const std::uint32_t stored = options.Internal_frameColor;
  return {std::uint8_t(stored), std::uint8_t(stored >> 8), std::uint8_t(stored >> 16)};
}

/// The gamma that pictures of this kind are corrected in.
double PreferencesRecord::*gammaOf(const PictureFacts& picture) {
  if (picture.mode.transparency) return &PreferencesRecord::General_Gamma_T;
  return picture.isCameraRaw ? &PreferencesRecord::General_Gamma_WM : &PreferencesRecord::General_Gamma_R;
}

class GeneralOptionsPage : public OptionsPage {
 public:
  explicit GeneralOptionsPage(OptionsEdit* edited) : OptionsPage(*edited) {
    setContent(
        column({row({label("Optionsparameter"), combo(optionSets), helpButton(generalHelp, generalTips)}),
                displayGroup(), processingGroup(), programGroup(), space()}));
    registerDialogToolTips(*this, generalTips);
    attachOptionSets();
    showRow(*this, largePreview, options_.device().options.largestPreviewFactor > 1);
    // Under the launcher the window stays open in any case.
    const bool isLauncher = workbench().session().host().isStandaloneHost();
    showDlgItem(*this, reopen, !isLauncher);
    showDlgItem(*this, launchViewer, isLauncher);
    showDlgItem(*this, opensLightTable, workbench().commands().has(command::lightTable));
    showRow(*this, welcome, bool(options_.links().showWelcome));
    disableWhileEditingJob({colorModel, units, densitometerRadius, defaultSetting, optionSets, gamma,
                            qualityFactor, reopen, opensLightTable, launchViewer, softMask});
  }

 private:
  MainWorkbench& workbench() const { return options_.workbench(); }

  Node displayGroup() const {
    std::vector<std::string> factors;
    for (int factor = 1; factor <= options_.device().options.largestPreviewFactor; ++factor)
      factors.push_back(std::to_string(factor) + "x");
    return group("Anzeige",
                 {row({label("Farbmodell"),
                       combo(colorModel, texts(colorModelTexts))
                           .chooses(options_, &Options::General_Colour_Model_RGB, {true, false})}),
                  row({label("Maßeinheiten"),
                       combo(units, texts(unitTexts)).bound(options_, &Options::General_Measure_Units)}),
                  row({label("Densitometer Radius"), combo(densitometerRadius, texts(radiusTexts))
                                                         .bound(options_, &Options::General_Densio_Radius)}),
                  row({label(stringText(Text::largePreviewLabel)),
                       countingCombo(largePreview, factors, &Options::General_Large_Prescan)}),
                  row({label("Previewhelligkeit"),
                       countingCombo(previewLight, texts(lightTexts), &Options::General_Preview_Light)}),
                  row({label("Rahmenfarbe"), frameColorButton()}),
                  inverseSwitch(realTime, "Echtzeitkorrektur", &Options::General_No_Realtime)});
  }

  Node processingGroup() const {
    const PictureFacts& picture = workbench().picture();
    return group(
        "Bearbeitung",
        {row({label("Standard-Einstellung"), defaultSettingCombo()}),
         row({label("Interpolation"),
              combo(interpolation, texts(interpolationTexts))
                  .chooses(options_, &Options::General_Interpolation, {false, true})}),
         row({label(picture.isCameraRaw ? "Gamma (WM)" : "Gamma Gradation"),
              number(gamma, lowestGamma, highestGamma, 2).bound(options_, gammaOf(picture)),
              switchRow(gammaForUnprocessed, "für KST-Ausgabe", &Options::General_GammaForKST), space()}),
         row({label("Gamma in 48Bit/KST"),
              number(highBitGamma, lowestGamma, highestGamma, 2)
                  .bound(options_, &Options::General_Gamma_48Bit),
              space()}),
         row({label("Q-Faktor"), number(qualityFactor, 1, 2.5, 1).bound(options_, &Options::General_Q_Factor),
              space()}),
         row({label("Breite der weichen Maske"),
              number(softMask, 0, 1, 2).bound(options_, &Options::General_Size_SoftMask), space()}),
         switchRow(keepSettings, "Einst. für neues Bild behalten", &Options::General_Keep_Setting)});
  }

  Node programGroup() const {
    return group(
        "Programm",
        {row({label("Ordner für temp. Dateien"),
              control<CblPathLabel>(scratchFolder)
                  .showing(options_, &Options::General_Scratch_Disk)
                  .stretched(),
              toolButton(chooseScratchFolder, "folder").small()}),
         row({label("Begrüßungsdialog"), button(welcome, "Begrüßungsdialog öffnen")}),
         switchRow(reopen, stringText(Text::reopenLabel), &Options::General_Reopen_BL),
         switchRow(launchViewer, stringText(Text::launchViewerLabel), &Options::General_Launch_Viewer),
         switchRow(opensLightTable, "GXT beim Start öffnen", &Options::General_Open_GXT_Start)});
  }

  Node frameColorButton() const {
    return button(frameColor, "Farbe auswählen").with([this](QWidget& control) {
      options_.watch(control, [&button = static_cast<QAbstractButton&>(control)](const Options& options) {
        const RgbColor color = frameColorOf(options);
        QPixmap sample(button.iconSize());
        sample.fill(Qt::transparent);
        QPainter(&sample).fillRect(sample.rect().adjusted(0, 2, -4, -2),
                                   QColor(color.red, color.green, color.blue));
        button.setIcon(sample);
      });
    });
  }

  /// A set that is gone counts as the built-in settings.
  Node defaultSettingCombo() const {
    std::vector<std::string> names{stringText(Text::builtInOptionSet)};
    std::vector<std::int32_t> ids{0};
    for (const ListedRecord& set : listRecords(workbench().appStore(), settingsSetType, {.isSorted = true})) {
      names.push_back(set.name);
      ids.push_back(set.id);
    }
    return combo(defaultSetting, names)
        .bound(
            options_,
            [ids](const Options& options) {
              const auto found = std::ranges::find(ids, options.Internal_defaultSettingRsrcId);
              return found == ids.end() ? 0 : int(found - ids.begin());
            },
            [ids](Options& options, int entry) {
              options.Internal_defaultSettingRsrcId = ids.at(std::size_t(entry));
            });
  }

  void attachOptionSets() {
    PresetList::attach(
        *this, optionSets, workbench(),
        {.type = optionSetType,
         .current = [this] { return makeOptionSet(options_.value()); },
         .apply = [this](const RecordBytes& record) { options_.loadOptionSet(record); },
         .matches = [this](const RecordBytes& record) { return matchesOptionSet(record, options_.value()); },
         .namePrompt = Text::optionSetPrompt,
         .namePrefix = stringText(Text::optionSetPrefix),
         .listing = {},
         .lastEntries = {{Text::loadFactorySettings, [this] { options_.loadFactorySettings(); }}},
         .deleteText = Text::deleteSetsEntry,
         .saveText = Text::saveSetEntry});
  }

  void chooseFrameColor() {
    const auto color = pickColor(window(), workbench().session(), frameColorOf(options_.value()));
    if (!color) return;
    options_.change([&](Options& options) {
      options.Internal_frameColor = std::uint32_t(color->red | color->green << 8 | color->blue << 16);
    });
  }

  void onCommand(int id) override {
    if (id == frameColor) chooseFrameColor();
    if (id == welcome) options_.links().showWelcome();
    if (id != chooseScratchFolder) return;
    if (auto folder =
            browseForFolder(window(), stringText(Text::chooseScratchFolder), options_->General_Scratch_Disk))
      options_.change([&](Options& options) { options.General_Scratch_Disk = *folder; });
  }
};

}  // namespace

Node generalOptionsPage(int id, OptionsEdit& options) {
  return control<GeneralOptionsPage>(id, &options);
}
