/*
 * Writes the report on the program's settings, grouped into general, automatic, colour management
 * and special ones. What is stored comes from the preferences record; names of profiles and sets,
 * the active gamma and the abilities of host and scanner come from ReportFacts. The group writers
 * add to one shared ReportLines object, so their call order is the order of the text. Many choices
 * are stored as small numbers, which select from a list of words.
 */
#include "platform/string_table.h"
#include "tonal/middle_factors.h"
#include "tonal/report/report_lines.h"
#include "tonal/report/statistics_report.h"

namespace {

// clang-format off
enum Label {
  // Numbers in the string table. Names without one count on from the name before, and an explicit
  // number starts again after a gap, as at `scratchFolder`, where 2707 is skipped.
  options = 2700, general, colorModel, units, densitometerRadius, defaultSettings, interpolation,
  scratchFolder = 2708, gamma, gammaForRaw, gammaInRaw, qualityFactor,
  realTime = 2714, automatic, lightThreshold, shadowThreshold, lightInLevels, shadowInLevels, lightTarget,
  shadowTarget, castRemoval, lightFactor, shadowFactor, autoContrast, automaticInBatch, midtoneTarget,
  midtoneTargetUsed, cms, colorManagement, inputToInternal, internalToMonitor, internalToOutput, profiles,
  reflectiveProfile, transparencyProfile, internalProfile, outputProfile, renderingIntent,
  embeddedProfile = 2741, embedProfile, profileToEmbed, calibrationProfile, separation,
  special = 2747, halftone, colorFilter, aperture,
  limitGammaSlope = 2752, focusOnce, largestFrameInBatch,
  fastPrescan = 2756, fastScan, lampLightness, scanMode,
  superFineScan = 2761, optionSet, openGuide, prescanWithoutFocus,
  monochromePreview = 2766, reopen, launchViewer, largePreview, automaticAtOpening,
  outsideFrames = 2773, detectOrientation, lampOff, minutes, quMoTt, autoFrameInBatch,
};
enum Word {
  normal = 1, batch = 2, normalToFile = 41, batchToFile = 42,
  dark = 565, off, light,
  pica = 656, point, pixel,
  // `white`, `red`, `green` and `blue` have to stay neighbours in this order, because the colour
  // filter's line reaches them by adding to `white`.
  inch = 800, centimeter, white, red, green, blue, noDither, onePixel, twoPixels, threePixels,
  automaticAperture = 811, noInputMatching, inputByProfile, outputRgb, outputByProfile,
  outputLab = 817, outputCmyk,
  inputByCalibration = 825, rgb, cmy,
  noMonitorMatching = 830, monitorByProfile, monitorByHost,
  inputEmbedded = 835, standardInterpolation, antiAliased, perceptual, relative, saturation, absolute,
};
// clang-format on

std::string found(const std::string& name) {
  // Dashes show that there is no such name, where an empty value could be taken for a missing
  // line.
  return name.empty() ? "---" : name;
}

void writeGeneral(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(general);
  // The flag serves as the index: 0 selects `cmy` and 1 selects `rgb`. The lists here have to keep
  // the order of the stored numbers.
  report.word(colorModel, p.General_Colour_Model_RGB, {cmy, rgb});
  report.word(units, int(p.General_Measure_Units), {inch, centimeter, pica, point, pixel});
  report.word(densitometerRadius, p.General_Densio_Radius, {onePixel, twoPixels, threePixels});
  report.text(defaultSettings, found(facts.defaultSettings));
  report.text(optionSet, found(facts.optionSet));
  report.word(interpolation, p.General_Interpolation, {standardInterpolation, antiAliased});
  report.number(largePreview, p.General_Large_Prescan, "x");
  // This setting counts from 1, so 1 is dark, 2 is off and 3 is light.
  report.word(outsideFrames, p.General_Preview_Light - 1, {dark, off, light});
  report.text(scratchFolder, p.General_Scratch_Disk);
  // The gamma in use is a fact handed in by the caller, while the one for raw data, two lines on,
  // is the stored preference.
  report.real(gamma, facts.activeGamma);
  report.flag(gammaForRaw, p.General_GammaForKST);
  report.real(gammaInRaw, p.General_Gamma_48Bit);
  report.real(qualityFactor, p.General_Q_Factor, 1);
  report.flag(reopen, p.General_Reopen_BL);
  report.flag(openGuide, p.General_Open_GXT_Start);
  // The line appears only under the launcher; with another host it is left out, not shown as no.
  if (facts.hostIsLauncher) report.flag(launchViewer, p.General_Launch_Viewer);
  // Stored is the opposite, that there is no real-time display, so the flag is turned round to fit
  // its label.
  report.flag(realTime, !p.General_No_Realtime);
}

void writeAutomatic(ReportLines& report, const PreferencesRecord& p) {
  report.group(automatic);
  report.number(lightThreshold, p.Auto_Threshold_White);
  report.flag(lightInLevels, p.Auto_Use_Level_Thr_White);
  report.number(shadowThreshold, p.Auto_Threshold_Black);
  report.flag(shadowInLevels, p.Auto_Use_Level_Thr_Black);
  report.number(lightTarget, p.Auto_Light, "%");
  // The shadow is stored as its distance from the other end: 98 is printed as 2 %. The light
  // target above is printed as it is stored.
  report.number(shadowTarget, 100 - p.Auto_Shadow, "%");
  report.number(castRemoval, p.Auto_ColourCase_Remove, "%");
  // Both factors are worked out from the preferences by the functions of middle_factors.h, and are
  // shown here as whole numbers.
  report.number(lightFactor, int(lightenFactor(p)));
  report.number(shadowFactor, int(darkenFactor(p)));
  report.flag(automaticAtOpening, p.Auto_On_Open);
  report.flag(autoContrast, p.Auto_Contrast);
  report.flag(automaticInBatch, p.Auto_With_ADF);
  report.flag(autoFrameInBatch, p.AutoFrame_With_ADF);
  report.number(midtoneTarget, p.Auto_MidPip_Fixed_Val, "%");
  report.flag(midtoneTargetUsed, p.Auto_MidPip_Fixed_Use);
}

void writeColorManagement(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(cms);
  report.heading(colorManagement);
  // The input and output choices count from 1 and are shifted to index their lists; the monitor
  // choice between them counts from 0 and is used directly.
  report.word(inputToInternal, int(p.CMS_Input_to_Internal) - 1,
              {noInputMatching, inputByProfile, inputByCalibration, inputEmbedded});
  report.word(internalToMonitor, int(p.CMS_Internal_to_Monitor),
              {noMonitorMatching, monitorByProfile, monitorByHost});
  // The 0 holds the place of a choice that has no word. Without it Lab and CMYK would move up by
  // one and be shown for the wrong numbers.
  report.word(internalToOutput, int(p.CMS_Internal_to_Output) - 1,
              {outputRgb, outputByProfile, 0, outputLab, outputCmyk});
  report.heading(profiles);
  report.text(reflectiveProfile, found(facts.reflectiveProfile));
  report.text(transparencyProfile, found(facts.transparencyProfile));
  report.text(internalProfile, found(facts.internalProfile));
  report.text(outputProfile, found(facts.outputProfile));
  report.word(renderingIntent, int(p.CMS_Rendering_Intent), {perceptual, relative, saturation, absolute});
  // The same text serves twice, as the heading here and as the label of the yes or no below.
  report.heading(embedProfile);
  report.text(embeddedProfile, found(facts.embeddedProfile));
  report.flag(embedProfile, p.CMS_Embed_Profile);
  report.text(profileToEmbed, found(facts.profileToEmbed));
  report.text(calibrationProfile, p.CMS_Individual_Profile);
  // A separation without a name is shown as unknown, unlike the profiles, whose dashes mean that
  // there is none.
  report.text(separation, facts.separation.empty() ? "???" : facts.separation);
}

void writeLamp(ReportLines& report, const PreferencesRecord& p) {
  std::string value = ReportLines::padded(ReportLines::yesOrNo(p.Auto_Lamp_Off_Active));
  // The waiting time means something only while the lamp switches itself off. It follows on the
  // same line, so its label is padded and given its colon here.
  if (p.Auto_Lamp_Off_Active) {
    value += ReportLines::padded(stringText(minutes), ReportLines::labelWidth) + ": " +
             std::to_string(p.Auto_Lamp_Off_Min);
  }
  report.plain(lampOff, value);
}

void writeSpecial(ReportLines& report, const PreferencesRecord& p, const ReportFacts& facts) {
  report.group(special);
  // A halftone needs both the setting and a name for it. If either is lacking, the line says that
  // there is no dithering.
  const bool hasHalftone = p.Special_Half_Toning != 0 && !facts.halftone.empty();
  report.text(halftone, hasHalftone ? facts.halftone : stringText(noDither));
  // 0 is white, 1 red, 2 green and 3 blue, so 3 leads to 802 + 3 = 805, the text of `blue`. Larger
  // numbers would hit unrelated texts and become question marks.
  const int filter = white + p.Special_Colour_Filter;
  report.plain(colorFilter, filter <= blue ? stringText(filter) : "???");
  // Without an aperture among the facts there is no line. With one, a setting of 0 or 1 is shown
  // as automatic, and for a higher setting the number comes from the facts, not from the
  // preference.
  if (facts.aperture)
    report.text(aperture,
                p.Special_Aperture <= 1 ? stringText(automaticAperture) : std::to_string(*facts.aperture));
  report.plain(
      lampLightness,
      fillText("R:%d G:%d B:%d M:%d",
               {std::to_string(p.Special_Lamp_Lighness_Red), std::to_string(p.Special_Lamp_Lighness_Green),
                std::to_string(p.Special_Lamp_Lighness_Blue), std::to_string(p.Special_Lamp_Lighness_Main)}));
  report.flag(monochromePreview, p.Special_Prescan_Monochrome);
  report.flag(fastPrescan, p.Special_Fast_Prescan);
  report.flag(fastScan, p.Special_Fast_Scan);
  report.flag(superFineScan, p.Special_Superfine_Scan);
  report.flag(quMoTt, p.Special_Use_QuMoTT);
  report.flag(limitGammaSlope, p.Special_Limit_Gammaslope);
  report.flag(focusOnce, p.Special_Fast_ADF_Scan);
  report.flag(largestFrameInBatch, p.Special_Auto_On_ADF);
  // The last lines depend on what the device can do, so a report may lack them even though the
  // preferences hold a value.
  if (facts.hasAutofocus) report.flag(prescanWithoutFocus, p.Special_AF_Prescan_Off);
  if (facts.detectsOrientation) report.flag(detectOrientation, p.Special_Detect_Orientation);
  if (facts.hasSwitchableLamp) writeLamp(report, p);
}

}  // namespace

std::string writeSettingsReport(const PreferencesRecord& preferences, const ReportFacts& facts) {
  ReportLines report;
  report.blank();
  report.title(stringText(options));
  report.blank();
  writeGeneral(report, preferences, facts);
  report.blank();
  writeAutomatic(report, preferences);
  report.blank();
  writeColorManagement(report, preferences, facts);
  report.blank();
  writeSpecial(report, preferences, facts);
  report.blank();
  // Two flags of 0 or 1 make an index from 0 to 3: batch counts 2 and saving to a file 1, so a
  // batch to files is 3, the last word.
  report.word(scanMode, 2 * preferences.SaveFile_Batch + preferences.SaveFile_To_File,
              {normal, normalToFile, batch, batchToFile});
  return report.text();
}
