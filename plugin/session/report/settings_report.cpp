#include "session/report/settings_report.h"
#include "platform/string_table.h"
#include "session/report/report_lines.h"
#include "settings/middle_factors.h"

namespace {

std::string found(const std::string& name) {
  return name.empty() ? "---" : name;
}

void writeGeneral(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(Text::reportGeneral);
  report.word(Text::reportColorModel, p.General_Colour_Model_RGB, {Text::modelCmy, Text::modelRgb});
  report.word(Text::reportUnits, int(p.General_Measure_Units),
              {Text::optionInch, Text::optionCm, Text::unitPica, Text::unitPoint, Text::unitPixel});
  report.word(Text::reportDensitometerRadius, p.General_Densio_Radius,
              {Text::radiusOnePixel, Text::radiusTwoPixels, Text::radiusThreePixels});
  report.text(Text::reportDefaultSettings, found(facts.defaultSettings));
  report.text(Text::reportOptionSet, found(facts.optionSet));
  report.word(Text::reportInterpolation, p.General_Interpolation,
              {Text::interpolationStandard, Text::interpolationAntiAliased});
  report.number(Text::reportLargePreview, p.General_Large_Prescan, "x");
  report.word(Text::reportOutsideFrames, p.General_Preview_Light - 1, {Text::dark, Text::off, Text::light});
  report.text(Text::reportScratchFolder, p.General_Scratch_Disk);
  report.real(Text::reportGamma, facts.activeGamma);
  report.flag(Text::reportGammaForRawOutput, p.General_GammaForKST);
  report.real(Text::reportGammaInRawData, p.General_Gamma_48Bit);
  report.real(Text::reportDefaultQualityFactor, p.General_Q_Factor, 1);
  report.flag(Text::reportReopen, p.General_Reopen_BL);
  report.flag(Text::reportOpenLightTable, p.General_Open_GXT_Start);
  if (facts.hostIsLauncher) report.flag(Text::reportLaunchViewer, p.General_Launch_Viewer);
  report.flag(Text::reportRealTime, !p.General_No_Realtime);
}

void writeAutomatic(ReportLines& report, const PreferencesRecord& p) {
  report.group(Text::reportAutomatic);
  report.number(Text::reportHighlightThreshold, p.Auto_Threshold_White);
  report.flag(Text::reportHighlightLevels, p.Auto_Use_Level_Thr_White);
  report.number(Text::reportShadowThreshold, p.Auto_Threshold_Black);
  report.flag(Text::reportShadowLevels, p.Auto_Use_Level_Thr_Black);
  report.number(Text::reportHighlightOffset, p.Auto_Light, "%");
  report.number(Text::reportShadowOffset, 100 - p.Auto_Shadow, "%");
  report.number(Text::reportCastRemoval, p.Auto_ColourCase_Remove, "%");
  report.number(Text::reportLightMiddleFactor, int(lightenFactor(p)));
  report.number(Text::reportDarkMiddleFactor, int(darkenFactor(p)));
  report.flag(Text::reportAutomaticOnOpening, p.Auto_On_Open);
  report.flag(Text::reportAutoContrast, p.Auto_Contrast);
  report.flag(Text::reportAutomaticWithFeeder, p.Auto_With_ADF);
  report.flag(Text::reportAutoFrameWithFeeder, p.AutoFrame_With_ADF);
  report.number(Text::reportFixedTarget, p.Auto_MidPip_Fixed_Val, "%");
  report.flag(Text::reportFixedTargetIsOn, p.Auto_MidPip_Fixed_Use);
}

void writeColorManagement(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(Text::reportCms);
  report.heading(Text::reportColorManagement);
  report.word(
      Text::reportInputMatching, int(p.CMS_Input_to_Internal) - 1,
      {Text::noMatching, Text::matchingByProfile, Text::inputByCalibration, Text::inputByEmbeddedProfile});
  report.word(Text::reportMonitorMatching, int(p.CMS_Internal_to_Monitor),
              {Text::noMonitorMatching, Text::monitorByProfile, Text::monitorAutomatic});
  report.word(
      Text::reportOutputMatching, int(p.CMS_Internal_to_Output) - 1,
      {Text::outputRgb, Text::outputByProfile, Text::none, Text::outputLab, Text::outputBySeparation});
  report.heading(Text::reportProfiles);
  report.text(Text::reportReflectiveProfile, found(facts.reflectiveProfile));
  report.text(Text::reportTransparencyProfile, found(facts.transparencyProfile));
  report.text(Text::reportWorkingProfile, found(facts.internalProfile));
  report.text(Text::reportPrinterProfile, found(facts.outputProfile));
  report.word(Text::reportIntent, int(p.CMS_Rendering_Intent),
              {Text::intentPerceptual, Text::intentRelative, Text::intentSaturation, Text::intentAbsolute});
  report.heading(Text::reportEmbedsProfile);
  report.text(Text::reportEmbeddedProfile, found(facts.embeddedProfile));
  report.flag(Text::reportEmbedsProfile, p.CMS_Embed_Profile);
  report.text(Text::reportProfileToEmbed, found(facts.profileToEmbed));
  report.text(Text::reportCalibrationProfile, p.CMS_Individual_Profile);
  report.text(Text::reportSeparation, facts.separation.empty() ? "???" : facts.separation);
}

void writeLamp(ReportLines& report, const PreferencesRecord& p) {
  std::string value = ReportLines::padded(ReportLines::yesOrNo(p.Auto_Lamp_Off_Active));
  if (p.Auto_Lamp_Off_Active) {
    value += ReportLines::padded(stringText(Text::reportMinutes), ReportLines::labelWidth) + ": " +
             std::to_string(p.Auto_Lamp_Off_Min);
  }
  report.plain(Text::reportLampOff, value);
}

void writeSpecial(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(Text::reportSpecial);
  const bool hasHalftone = p.Special_Half_Toning != 0 && !facts.halftone.empty();
  report.text(Text::reportHalftone, hasHalftone ? facts.halftone : stringText(Text::noDither));
  const Text filter = textAfter(Text::filterWhite, p.Special_Colour_Filter);
  report.plain(Text::reportColorFilter, filter <= Text::filterBlue ? stringText(filter) : "???");
  if (facts.aperture)
    report.text(Text::reportAperture, p.Special_Aperture <= 1 ? stringText(Text::automaticAperture)
                                                              : std::to_string(*facts.aperture));
  report.plain(
      Text::reportLampBrightness,
      fillText("R:%d G:%d B:%d M:%d",
               {std::to_string(p.Special_Lamp_Lighness_Red), std::to_string(p.Special_Lamp_Lighness_Green),
                std::to_string(p.Special_Lamp_Lighness_Blue), std::to_string(p.Special_Lamp_Lighness_Main)}));
  report.flag(Text::reportMonochromePreview, p.Special_Prescan_Monochrome);
  report.flag(Text::reportFastPrescan, p.Special_Fast_Prescan);
  report.flag(Text::reportFastScan, p.Special_Fast_Scan);
  report.flag(Text::reportSuperFineScan, p.Special_Superfine_Scan);
  report.flag(Text::reportQuMoTT, p.Special_Use_QuMoTT);
  report.flag(Text::reportLimitGammaSlope, p.Special_Limit_Gammaslope);
  report.flag(Text::reportFocusOnce, p.Special_Fast_ADF_Scan);
  report.flag(Text::reportLargestFeederFrame, p.Special_Auto_On_ADF);
  if (facts.hasAutofocus) report.flag(Text::reportPrescanWithoutFocus, p.Special_AF_Prescan_Off);
  if (facts.detectsOrientation) report.flag(Text::reportOrientationDetection, p.Special_Detect_Orientation);
  if (facts.hasSwitchableLamp) writeLamp(report, p);
}

}  // namespace

std::string writeSettingsReport(const PreferencesRecord& preferences, const ReportFacts& facts) {
  ReportLines report;
  report.blank();
  report.title(stringText(Text::reportOptions));
  report.blank();
  writeGeneral(report, preferences, facts);
  report.blank();
  writeAutomatic(report, preferences);
  report.blank();
  writeColorManagement(report, preferences, facts);
  report.blank();
  writeSpecial(report, preferences, facts);
  report.blank();
  report.word(Text::reportScanMode, 2 * preferences.SaveFile_Batch + preferences.SaveFile_To_File,
              {Text::normalMode, Text::normalModeToFile, Text::batchMode, Text::batchModeToFile});
  return report.text();
}
