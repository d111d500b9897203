#include "settings/preferences.h"

PreferencesRecord defaultPreferences(const PreferenceSurroundings& surroundings) {
  PreferencesRecord preferences;
  preferences.General_Scratch_Disk = surroundings.temporaryFolder;
  preferences.Special_Album_Folder = surroundings.albumFolder;

  preferences.SaveFile_To_File = surroundings.hostIsLauncher;
  preferences.SaveFile_ToFile_Saved = surroundings.hostIsLauncher;

  preferences.CMS_Profile_Internal = surroundings.internalProfile;
  if (surroundings.hostShowsColors) {
    preferences.CMS_Internal_to_Monitor = MonitorMatching::host;
  } else if (!surroundings.internalProfile.empty()) {
    preferences.CMS_Internal_to_Monitor = MonitorMatching::profile;
  }

  preferences.Internal_Negative = surroundings.negative;
  preferences.Auto_Lamp_Off_Active = surroundings.lampOff;
  preferences.Special_AF_Prescan_Off = surroundings.autofocusOff;
  preferences.Special_Fast_Prescan = surroundings.fastPrescan;
  preferences.Special_Fast_Scan = surroundings.fastScan;
  preferences.Special_Colour_Filter = surroundings.colorFilter;
  preferences.Special_Lamp_Lighness_Main = surroundings.lampLightness[0];
  preferences.Special_Lamp_Lighness_Red = surroundings.lampLightness[1];
  preferences.Special_Lamp_Lighness_Green = surroundings.lampLightness[2];
  preferences.Special_Lamp_Lighness_Blue = surroundings.lampLightness[3];
  return preferences;
}

bool isOutputRgb(const PreferencesRecord& preferences,
                 const std::function<bool(const std::string& profile)>& isRgbProfile) {
  switch (preferences.CMS_Internal_to_Output) {
    case OutputColor::profile:
      return !preferences.CMS_Profile_Printer.empty() && isRgbProfile(preferences.CMS_Profile_Printer);
    case OutputColor::cmyk:
      return false;
    default:
      return true;
  }
}
