#include "session/preferences_check.h"

#include <algorithm>
#include <type_traits>

#include "colormanagement/calibration.h"
#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/separation/separation_list.h"
#include "platform/files/files.h"
#include "settings/preferences.h"

namespace {

template <class Value>
void limit(Value& value, std::type_identity_t<Value> lowest, std::type_identity_t<Value> highest) {
  value = value >= lowest ? std::min(value, highest) : lowest;  // what is no number becomes the lowest
}

/// It serves choices, where the nearest one is no better than any other.
template <class Value>
void oneOf(Value& value, std::type_identity_t<Value> first, std::type_identity_t<Value> last,
           std::type_identity_t<Value> otherwise) {
  if (!(value >= first && value <= last)) value = otherwise;
}

void checkGeneral(PreferencesRecord& p, const PreferencesRecord& defaults) {
  oneOf(p.General_Measure_Units, MeasureUnit::inch, MeasureUnit::pixel, defaults.General_Measure_Units);
  oneOf(p.General_Measure_Units_I, 0, 4, 0);
  oneOf(p.General_Measure_Units_A, 0, 4, 0);
  limit(p.General_Densio_Radius, 0, 2);
  oneOf(p.General_Preview_Light, 1, 3, 2);
  for (double* gamma :
       {&p.General_Gamma_R, &p.General_Gamma_T, &p.General_Gamma_WM, &p.General_Gamma_48Bit}) {
    limit(*gamma, 0.4, 3);
  }
  limit(p.General_Q_Factor, 1, 2.5);
  limit(p.General_Size_SoftMask, 0, 1);
  p.General_Large_Prescan = 1;
  if (!isDirectory(p.General_Scratch_Disk)) p.General_Scratch_Disk = defaults.General_Scratch_Disk;
}

void checkAutomatic(PreferencesRecord& p) {
  for (std::int8_t* threshold : {&p.Auto_Threshold_White, &p.Auto_Threshold_Black, &p.Auto_Threshold_White_WM,
                                 &p.Auto_Threshold_Black_WM}) {
    limit(*threshold, 0, 100);
  }
  limit(p.Auto_Light, 0, 50);
  limit(p.Auto_Shadow, 0, 50);
  limit(p.Auto_ColourCase_Remove, 0, 100);
  limit(p.Auto_AutoFrame_Inset, 0, 80);
  limit(p.Auto_MiddleFactor_Light, -100, 100);
  limit(p.Auto_MiddleFactor_Shadow, -100, 100);
  if (p.Auto_MidPip_Fixed_Val == 0) p.Auto_MidPip_Fixed_Val = 50;
  limit(p.Auto_MidPip_Fixed_Val, 1, 100);
  limit(p.Special_NegAuto_Highlight, 0, 1);
  limit(p.Internal_findFrameInset, -20, 20);
}

/// The levels that new frames put black and white on.
void checkLevels(std::array<std::int16_t, 2>& levels) {
  constexpr std::int16_t white = 255, smallestGap = 20;
  if (levels[1] == 0) levels[1] = white;
  limit(levels[1], smallestGap, white);
  limit(levels[0], 0, std::int16_t(levels[1] - smallestGap));
}

void checkInternal(PreferencesRecord& p, const PreferencesRecord& defaults) {
  checkLevels(p.Internal_Target);
  checkLevels(p.Internal_Range);
  oneOf(p.Internal_CM_Type_Used, SelectiveKind::sixSectors, SelectiveKind::twelveSectors,
        defaults.Internal_CM_Type_Used);
  oneOf(p.Internal_iKPR_OffsetX, -50, 50, 0);
  oneOf(p.Internal_iKPR_OffsetY, -50, 50, 0);
  limit(p.Internal_RedEye_Mask_Mode, 1, 3);
  limit(p.Internal_multiLevelHisto, 0, 2);
  if (p.Internal_MaxAdfScans <= 0) p.Internal_MaxAdfScans = defaults.Internal_MaxAdfScans;
  if (p.Internal_CarrierIndex <= 0) p.Internal_CarrierIndex = 1;
  if (p.CMS_Profile_Kodachrome.empty()) p.Internal_Kodachrome = false;
}

void checkSpecial(PreferencesRecord& p, const PreferencesRecord& defaults) {
  constexpr std::uint8_t greenFilter = 2;
  limit(p.Special_iKPR_IR_GammaPositive, 0.1, 3);
  limit(p.Special_iKPR_IR_GammaNegative, 0.1, 3);
  limit(p.Special_Max_CacheSize, 1, 500'000);
  oneOf(p.Special_FS_Preview_Type, 2, 3, 2);
  oneOf(p.Special_Colour_Filter, 0, 3, 0);
  if (p.Special_Prescan_Monochrome && p.Special_Colour_Filter == 0) p.Special_Colour_Filter = greenFilter;
  if (p.Special_Aperture <= 0) p.Special_Aperture = 1;
  if (p.Special_Album_Folder.empty()) p.Special_Album_Folder = defaults.Special_Album_Folder;
  oneOf(p.Special_preferredProfileKind_missing, 0, 2, 0);
  oneOf(p.Special_preferredProfileKind_mismatch, 0, 2, 1);
}

bool isGone(const std::string& profile) {
  return !profile.empty() && CblIcmProfile(profile).readWholeProfile().empty();
}

bool lacksSeparation(const PreferencesRecord& p) {
  return !p.CMS_Plug_Play_CMYK.empty() && resolveSeparationPath(p.CMS_Plug_Play_CMYK).empty();
}

void checkInputAndMonitor(PreferencesRecord& p, const PreferencesRecord& defaults, const HostFacts& host) {
  if (isGone(p.CMS_Profile_Internal)) p.CMS_Profile_Internal = defaults.CMS_Profile_Internal;
  const bool hasWorkingProfile = !p.CMS_Profile_Internal.empty();
  oneOf(p.CMS_Rendering_Intent, 0, 3, 0);

  InputMatching& input = p.CMS_Input_to_Internal;
  if (isGone(p.CMS_Profile_Scan_R)) {
    p.CMS_Profile_Scan_R.clear();
    if (input == InputMatching::profile) input = InputMatching::embeddedProfile;
  }
  if (input != InputMatching::profile && (input != InputMatching::embeddedProfile || !hasWorkingProfile)) {
    input = InputMatching::none;
  }
  if (!p.CMS_Individual_Profile.empty() && !loadCalibrationFile(p.CMS_Individual_Profile)) {
    p.CMS_Individual_Profile.clear();
  }

  MonitorMatching& monitor = p.CMS_Internal_to_Monitor;
  oneOf(monitor, MonitorMatching::none, MonitorMatching::host, defaults.CMS_Internal_to_Monitor);
  if (monitor == MonitorMatching::host && !host.showsColors) monitor = MonitorMatching::profile;
  if (monitor == MonitorMatching::profile && !hasWorkingProfile) {
    monitor = host.showsColors ? MonitorMatching::host : MonitorMatching::none;
  }
}

void checkOutput(PreferencesRecord& p, const HostFacts& host) {
  OutputColor& output = p.CMS_Internal_to_Output;
  oneOf(output, OutputColor::rgb, OutputColor::cmyk, OutputColor::rgb);
  const OutputColor wanted = output;
  if (isGone(p.CMS_Profile_Printer)) {
    p.CMS_Profile_Printer.clear();
    if (output == OutputColor::profile) output = OutputColor::rgb;
  }
  if (host.isHostPPUB() && output >= OutputColor::lab) output = OutputColor::rgb;
  if (output == OutputColor::colorBlind || p.CMS_Color_Blind) {
    p.CMS_Color_Blind = false;
    p.CMS_CMYK_Tab.clear();
  }
  // Inks for another press would look right and be wrong.
  if (output == OutputColor::colorBlind || (output == OutputColor::cmyk && lacksSeparation(p)))
    output = OutputColor::rgb;
  if (output != wanted) p.General_Colour_Model_RGBModel = true;
  p.CMS_Plug_Play_CMYK = existingSeparation(p.CMS_Plug_Play_CMYK);
}

}  // namespace

void checkPreferences(PreferencesRecord& preferences, const PreferencesRecord& defaults,
                      const HostFacts& host) {
  checkGeneral(preferences, defaults);
  checkAutomatic(preferences);
  checkInternal(preferences, defaults);
  checkSpecial(preferences, defaults);
  checkInputAndMonitor(preferences, defaults, host);
  checkOutput(preferences, host);
  if (host.isStandaloneHost()) preferences.SaveFile_To_File = true;
}

std::vector<std::string> missingProfiles(const PreferencesRecord& p) {
  const OutputColor output = p.CMS_Internal_to_Output;
  std::vector<std::string> missing;
  const auto addIf = [&](bool isMissing, const std::string& profile) {
    if (isMissing && std::ranges::count(missing, profile) == 0) missing.push_back(profile);
  };
  addIf(isGone(p.CMS_Profile_Internal), p.CMS_Profile_Internal);
  addIf(p.CMS_Input_to_Internal == InputMatching::profile && isGone(p.CMS_Profile_Scan_R),
        p.CMS_Profile_Scan_R);
  addIf(output == OutputColor::profile && isGone(p.CMS_Profile_Printer), p.CMS_Profile_Printer);
  addIf(output == OutputColor::cmyk && lacksSeparation(p), p.CMS_Plug_Play_CMYK);
  return missing;
}
