#include "mainwindow/options/missing_profiles.h"

#include "document/run_settings_of.h"
#include "platform/string_table.h"
#include "settings/preferences.h"

std::string color_label::scanner(const DeviceDescription& device, const ScanMode& mode) {
  if (mode.transparency && mode.kodachrome) return stringText(Text::kodachromeProfileLabel);
  if (device.takesPrints != device.takesFilm) return stringText(Text::inputProfileLabel);
  return mode.transparency ? "Scanner (Durchsicht)" : "Scanner (Aufsicht)";
}

std::string describeMissingProfiles(const PreferencesRecord& options, const DeviceDescription& device,
                                    const ScanMode& mode) {
  const ColorSettings settings = runSettingsOf(options).colors;
  const bool hasInputProfile = !settings.inputProfileFor(mode.transparency).empty();
  const InputMatching input = settings.inputMatching;
  const bool convertsInput = input == InputMatching::profile || input == InputMatching::embeddedProfile;
  const bool convertsOutput = settings.outputColor == OutputColor::profile;
  const bool keepsInputProfile =
      input == InputMatching::none && hasInputProfile && settings.outputColor == OutputColor::rgb;
  const bool matchesMonitor =
      options.CMS_Internal_to_Monitor == MonitorMatching::profile && !keepsInputProfile;

  const bool lacksScanner = input == InputMatching::profile && !hasInputProfile;
  const bool lacksWorking =
      settings.workingProfile.empty() && (convertsInput || matchesMonitor || convertsOutput);
  const bool lacksCalibration = input == InputMatching::calibration && options.CMS_Individual_Profile.empty();
  const bool lacksPrinter = convertsOutput && settings.outputProfile.empty();
  const bool lacksSeparation =
      settings.outputColor == OutputColor::cmyk && options.CMS_Plug_Play_CMYK.empty();

  std::string chosen, missing;
  const auto addChoice = [&](bool counts, const std::string& row, Text choice) {
    if (counts) chosen += row + ": " + stringText(choice) + '\n';
  };
  addChoice(convertsInput && (lacksScanner || lacksWorking), color_label::input,
            input == InputMatching::profile ? Text::matchingByProfile : Text::inputByEmbeddedProfile);
  addChoice(matchesMonitor && lacksWorking, color_label::monitor, Text::matchingByProfile);
  addChoice(lacksCalibration, color_label::input, Text::inputByCalibration);
  addChoice(lacksPrinter || (convertsOutput && lacksWorking), color_label::output, Text::matchingByProfile);
  addChoice(lacksSeparation, color_label::output, Text::outputBySeparation);

  const auto addMissing = [&](bool lacks, const std::string& row) {
    if (lacks) missing += row + '\n';
  };
  addMissing(lacksScanner, color_label::scanner(device, mode));
  addMissing(lacksWorking, color_label::working);
  addMissing(lacksPrinter, color_label::printer);
  addMissing(lacksCalibration, "Kalibrations-Profil");
  addMissing(lacksSeparation, color_label::separation);
  if (missing.empty()) return {};
  return stringText(Text::chosenColorSettings) + '\n' + chosen + '\n' +
         stringText(Text::missingColorSettings) + missing;
}
