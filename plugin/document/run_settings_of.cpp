#include "document/run_settings_of.h"

#include "document/kept_choices.h"
#include "settings/middle_factors.h"

namespace {

ColorSettings colorSettingsOf(const PreferencesRecord& preferences) {
  ColorSettings colors{.greyProfile = preferences.CMS_Profile_Grey,
                       .intent = RenderingIntent(preferences.CMS_Rendering_Intent),
                       .inkTable = preferences.CMS_CMYK_Tab,
                       .embedsProfile = preferences.CMS_Embed_Profile};
  forKeptColors([&](auto preference, auto color) { colors.*color = preferences.*preference; });
  if (preferences.Internal_Kodachrome) colors.filmProfile = preferences.CMS_Profile_Kodachrome;
  return colors;
}

AutomaticSettings automaticSettingsOf(const PreferencesRecord& preferences) {
  return {.black = {preferences.Auto_Threshold_Black, preferences.Auto_Threshold_Black_WM,
                    preferences.Auto_Use_Level_Thr_Black},
          .white = {preferences.Auto_Threshold_White, preferences.Auto_Threshold_White_WM,
                    preferences.Auto_Use_Level_Thr_White},
          .shadowTarget = preferences.Auto_Shadow,
          .highlightTarget = preferences.Auto_Light,
          .lightening = -lightenFactor(preferences),
          .darkening = darkenFactor(preferences),
          .keepsCast = preferences.Auto_No_ColourCase_Remove,
          .castRemoval = preferences.Auto_ColourCase_Remove,
          .addsContrast = preferences.Auto_Contrast,
          .addsContrastToFilm = preferences.Auto_Contrast_Transp,
          .marginPercent = preferences.Auto_AutoFrame_Inset,
          .measuresLargePreview = preferences.Auto_Use_DPV,
          .foundFrameInset = preferences.Internal_findFrameInset};
}

}  // namespace

PictureSettings pictureSettingsOf(const PreferencesRecord& preferences) {
  PictureSettings settings;
  forPictureSettings([&](auto preference, auto value) { settings.*value = preferences.*preference; });
  return settings;
}

RunSettings runSettingsOf(const PreferencesRecord& preferences) {
  return {.colors = colorSettingsOf(preferences),
          .gammas = {.print = preferences.General_Gamma_R,
                     .film = preferences.General_Gamma_T,
                     .cameraFile = preferences.General_Gamma_WM,
                     .deepSamples = preferences.General_Gamma_48Bit,
                     .limitsSlope = preferences.Special_Limit_Gammaslope,
                     .changesUnprocessed = preferences.General_GammaForKST},
          .picture = pictureSettingsOf(preferences),
          .automatic = automaticSettingsOf(preferences),
          .scalesSmoothly = preferences.General_Interpolation,
          .largePreviewFactor = preferences.General_Large_Prescan,
          .scratchFolder = preferences.General_Scratch_Disk,
          .rawCache = {preferences.Special_Album_Folder, preferences.Special_Max_CacheSize}};
}
