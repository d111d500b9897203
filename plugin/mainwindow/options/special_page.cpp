/*
 * Builds the options page for scanner features and storage, bound directly to the shared
 * `OptionsEdit`. The rows are made for every feature, whether the device has it or not, and
 * `showOffered` then hides what the device or the program doesn't offer. A watcher keeps the
 * controls that depend on other options up to date. While a job entry is edited, options that
 * reach beyond it are disabled. Only the folder, the lamp dialog and the autofocus notice need
 * code in `onCommand`; the other controls write through their bindings.
 */
#include "mainwindow/options/options_page.h"
#include "platform/string_table.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/path_label.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/notices.h"
#include "widgets/windows/hints.h"

namespace {

enum SpecialItem {
  halftone = 1123,
  colorFilter = 1124,
  fastScan = 1125,
  fastPrescan = 1126,
  limitGammaSlope = 1127,
  oneFocus = 1128,
  largestFeederFrame = 1129,
  fastBus = 1130,
  superFine = 1132,
  prescanWithoutFocus = 1133,
  cacheSize = 1134,
  lampBrightness = 1135,
  monochrome = 1136,
  aperture = 1138,
  detectOrientation = 1139,
  lampMinutesSpin = 1140,
  lampOff = 1141,
  reducedImage = 1142,
  albumFolder = 1394,
  chooseAlbumFolder = 1395,
  fillsScreen = 1397,
  actualPixels = 1398,
  lampMinutes = 1447,
};
// The order is that of the stored filter values, so white is 0 and green is 2.
// `OptionsEdit::write` relies on the same numbers.
constexpr int specialTips = 344;
constexpr std::initializer_list<Text> filterTexts = {Text::filterWhite, Text::filterRed, Text::filterGreen,
                                                     Text::filterBlue};
// The item style counts entries from 1, so white is 1 here although its stored value is 0. The
// other two are the values stored for the full-screen preview.
constexpr int whiteFilterEntry = 1, filling = 2, oneToOne = 3;

/// A switch that only some scanners have.
struct ScannerSwitch {
  // The id ties the row made in `switchRows` to the test in `showOffered`.
  SpecialItem id;
  const char* text;
  bool PreferencesRecord::*option;
  bool ScannerOptions::*isOffered;
};
// A new entry here is enough to create, bind and show or hide a switch; it needs an id in
// `SpecialItem` that no other item uses.
constexpr ScannerSwitch scannerSwitches[] = {
    {fastPrescan, "Prescan schneller", &PreferencesRecord::Special_Fast_Prescan,
     &ScannerOptions::fastPrescan},
    {fastScan, "Scan schneller", &PreferencesRecord::Special_Fast_Scan, &ScannerOptions::fastScan},
    {superFine, "Super Fine Scan", &PreferencesRecord::Special_Superfine_Scan, &ScannerOptions::superFine},
    {fastBus, "FireWire beschleunigen", &PreferencesRecord::Special_Fast_FireWire, &ScannerOptions::fastBus},
    {oneFocus, "Einmaliger Fokus im Stapel", &PreferencesRecord::Special_Fast_ADF_Scan,
     &ScannerOptions::oneFocusInBatch},
    {largestFeederFrame, "Max. Rahmengröße bei ADF", &PreferencesRecord::Special_Auto_On_ADF,
     &ScannerOptions::largestFeederFrame},
    {prescanWithoutFocus, "Prescan ohne AF", &PreferencesRecord::Special_AF_Prescan_Off,
     &ScannerOptions::prescanWithoutFocus},
    {detectOrientation, "Orientierungs-Erkennung", &PreferencesRecord::Special_Detect_Orientation,
     &ScannerOptions::detectsOrientation},
};

class SpecialOptionsPage : public OptionsPage {
 public:
  // The content has to be set first, since the steps after it look up items by their ids. `edited`
  // must outlive the page, which keeps a reference to it.
  explicit SpecialOptionsPage(OptionsEdit* edited) : OptionsPage(*edited) {
    Nodes rows = choiceRows();
    std::ranges::copy(switchRows(), std::back_inserter(rows));
    setContent(column({group("Bild", rows), group("Ablage", storageRows()), space()}));
    registerDialogToolTips(*this, specialTips);
    showOffered();
    options_.watch(*this, [this](const Options& options) {
      // White can't be chosen for a monochrome preview, where `write` would turn it into green,
      // nor on a scanner without that filter.
      comboSetItemStyle(*this, colorFilter, whiteFilterEntry,
                        {.disabled = options.Special_Prescan_Monochrome || !offered().whiteFilter});
      // The minutes only matter while the lamp is switched off automatically. The job is tested
      // here and not in the list below, because this function would enable the items again with
      // the next change.
      for (const int id : {lampMinutes, lampMinutesSpin})
        enableDlgItem(*this, id, options.Auto_Lamp_Off_Active && !options_.links().isEditingJob);
    });
    disableWhileEditingJob({halftone, colorFilter, aperture, lampBrightness, monochrome, reducedImage,
                            limitGammaSlope, chooseAlbumFolder, cacheSize, lampOff});
  }

 private:
  const ScannerOptions& offered() const { return options_.device().options; }

  // The first entry of both lists isn't from the device. For dithering, the stored value is the
  // position itself: 0 is none and 1 the device's first pattern. The aperture counts from 1:
  // automatic is stored as 1 and the device's first aperture as 2. Reordering the entries would
  // change what saved options mean.
  Nodes choiceRows() const {
    std::vector<std::string> halftones{stringText(Text::noDither)},
        apertures{stringText(Text::automaticAperture)};
    std::ranges::copy(offered().halftones, std::back_inserter(halftones));
    for (const int value : offered().apertures) apertures.push_back(std::to_string(value));
    return {row({label("Strich-Raster"),
                 combo(halftone, halftones).bound(options_, &Options::Special_Half_Toning)}),
            row({label("Filter (Blindfarbe)"),
                 combo(colorFilter, texts(filterTexts)).bound(options_, &Options::Special_Colour_Filter)}),
            row({label("Blende"), countingCombo(aperture, apertures, &Options::Special_Aperture)}),
            row({label("Lampenhelligkeit"), toolButton(lampBrightness, "lamp"), space()})};
  }

  Nodes switchRows() const {
    Nodes rows{
        switchRow(monochrome, stringText(Text::monochromePreviewLabel), &Options::Special_Prescan_Monochrome),
        switchRow(reducedImage, "QuMoTT", &Options::Special_Use_QuMoTT),
        switchRow(limitGammaSlope, "Gamma-Steigung beschränken", &Options::Special_Limit_Gammaslope)};
    // Switches that the scanner lacks are created as well, so that `showOffered` finds an item for
    // each id.
    for (const ScannerSwitch& entry : scannerSwitches)
      rows.push_back(switchRow(entry.id, entry.text, entry.option));
    rows.push_back(
        row({switchRow(lampOff, "Lampe ausschalten", &Options::Auto_Lamp_Off_Active), number(lampMinutes),
             spin(lampMinutesSpin, 1, 120).bound(options_, &Options::Auto_Lamp_Off_Min),
             label("Minutenanzahl"), space()}));
    return rows;
  }

  Nodes storageRows() const {
    return {
        row({label("Alben-Ordner"),
             control<CblPathLabel>(albumFolder).showing(options_, &Options::Special_Album_Folder).stretched(),
             toolButton(chooseAlbumFolder, "folder").small()}),
        row({label("Maximale Cachegröße"),
             number(cacheSize, 1, 500'000).bound(options_, &Options::Special_Max_CacheSize), label("MB"),
             space()}),
        row({label("Vollbildschirm Preview"),
             radio(fillsScreen, "füllend").chooses(options_, &Options::Special_FS_Preview_Type, filling),
             radio(actualPixels, "1:1").chooses(options_, &Options::Special_FS_Preview_Type, oneToOne),
             space()})};
  }

  // One item stands for its whole row: hiding `lampOff` takes the minutes and their label with it,
  // and `fillsScreen` takes `actualPixels`.
  void showOffered() const {
    // An empty list from the device would leave only the fixed first entry, which is no choice.
    showRow(*this, halftone, !offered().halftones.empty());
    showRow(*this, aperture, !offered().apertures.empty());
    showRow(*this, lampBrightness, options_.device().controls.lampBrightness);
    showRow(*this, lampOff, offered().switchesLampOff);
    showRow(*this, fillsScreen, options_.workbench().commands().has(command::fullScreenPreview));
    // These switches stand alone and not in a row with others, so each is shown or hidden by
    // itself.
    for (const ScannerSwitch& entry : scannerSwitches) {
      showDlgItem(*this, entry.id, offered().*entry.isOffered);
      disableWhileEditingJob({entry.id});
    }
  }

  void onCommand(int id) override {
    if (id == lampBrightness) runLampControlDialog(window(), options_);
    if (id == prescanWithoutFocus) showPrescanAutofocusNotice(window());
    // What follows is only for the folder button; other commands end here.
    if (id != chooseAlbumFolder) return;
    // If no folder is chosen, the option keeps its value. A chosen one goes through `change`, so
    // that a path that is too long can be refused.
    if (auto folder =
            browseForFolder(window(), stringText(Text::chooseAlbumFolder), options_->Special_Album_Folder))
      options_.change([&](Options& options) { options.Special_Album_Folder = *folder; });
  }
};

}  // namespace

Node specialOptionsPage(int id, OptionsEdit& options) {
  return control<SpecialOptionsPage>(id, &options);
}
