#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>

#include "settings/color_choices.h"
#include "settings/frame_settings.h"
#include "settings/measure_unit.h"

/// The choices of the options dialog and what else the program remembers from one run to the next. Each field
/// has the name of its element in the preferences file, and its default.
struct PreferencesRecord {
  // Opt_General
  bool General_Colour_Model_RGB = true;  ///< false: colours are shown as cyan, magenta, yellow
  MeasureUnit General_Measure_Units = MeasureUnit::centimeter;
  std::int8_t General_Measure_Units_I = 0;
  std::int8_t General_Measure_Units_A = 0;
  std::int32_t General_Colour_Model = 0;
  bool General_Colour_Model_RGBModel = true;
  bool General_Append_ImageNo_Batch = false;
  std::int16_t General_Densio_Radius = 1;  ///< 0 to 2 for a densitometer of 1, 2 or 3 pixels
  bool General_Interpolation = true;
  std::int16_t General_Preview_Light = 2;  ///< outside the frames: 1 darker, 2 unchanged, 3 lighter
  std::string General_Scratch_Disk;
  double General_Gamma_R = 2.2;  ///< prints
  double General_Gamma_T = 2.2;  ///< film
  bool General_GammaForKST = false;
  double General_Gamma_WM = 2.2;  ///< camera raw files
  double General_Gamma_48Bit = 2.2;
  double General_Q_Factor = 1;  ///< resolution / screen ruling, 1 to 2.5
  bool General_Reopen_BL = true;
  bool General_Open_GXT_Start = true;
  bool General_Launch_Viewer = false;
  bool General_No_Realtime = false;
  double General_Size_SoftMask = 0;
  bool General_Keep_Setting = false;
  std::int32_t General_Large_Prescan = 1;  ///< factor

  // Opt_Auto
  bool Auto_Use_Level_Thr_White = false;
  bool Auto_Use_Level_Thr_Black = false;
  std::int8_t Auto_Threshold_White = 2;
  std::int8_t Auto_Threshold_Black = 0;
  std::int8_t Auto_Threshold_White_WM = 6;
  std::int8_t Auto_Threshold_Black_WM = 1;
  std::int16_t Auto_Light = 2;   ///< highlights go to this percentage
  std::int16_t Auto_Shadow = 2;  ///< shadows go to 100 minus this
  std::int16_t Auto_Highlight_Offset = 0;
  std::int16_t Auto_Shadow_Offset = 0;
  bool Auto_No_ColourCase_Remove = true;
  std::uint8_t Auto_ColourCase_Remove = 100;  ///< percent
  std::uint8_t Auto_AutoFrame_Inset = 10;
  float Auto_MiddleFactor_Light = 0;
  float Auto_MiddleFactor_Shadow = 0;
  bool Auto_Contrast = true;
  bool Auto_On_Open = false;  ///< the automatic runs after each new preview
  bool Auto_With_ADF = false;
  bool AutoFrame_With_ADF = false;
  bool Auto_Use_DPV = false;
  bool Auto_MidPip_Fixed_Use = false;
  std::uint8_t Auto_MidPip_Fixed_Val = 50;
  bool Auto_Contrast_Transp = false;
  bool Auto_Filter_Preview_Moire = true;
  bool Auto_Lamp_Off_Active = false;
  std::uint8_t Auto_Lamp_Off_Min = 15;
  float Special_NegAuto_Highlight = 0.00016f;

  // Opt_Internal
  bool Internal_Negative = false;
  bool Internal_Negative_Nikon = false;
  bool Internal_Kodachrome = false;
  bool Internal_ShowRotate = false;
  bool Internal_Calibration = false;
  bool Internal_unsharpPrevMonochrome = false;
  bool Internal_Proplock = false;
  std::array<std::int16_t, 2> Internal_Target{0, 255};
  std::array<std::int16_t, 2> Internal_Range{0, 255};
  std::array<std::int8_t, 9> Internal_Matrix{36, -2, -2, -2, 36, -2, -2, -2, 36};
  std::array<std::int8_t, 6> Internal_Saturation{};
  SelectiveKind Internal_CM_Type_Used = SelectiveKind::sixSectors;
  std::array<std::int8_t, 36> Internal_CM6Matrix{};
  std::array<std::int16_t, 72> Internal_CM12Matrix{};
  std::array<std::int32_t, 4> Internal_fixPipColMod{};
  bool Internal_Show_CM6ETs = false;
  bool Internal_Lock = true;
  std::int32_t Internal_MaxAdfScans = 9999;
  std::int16_t Internal_CarrierIndex = 1;
  std::int32_t Internal_defaultSettingRsrcId = 0;  ///< settings set for new frames, 0 = none
  std::int32_t Internal_saveOptRsrcId = 0;
  float Internal_previewOffsetTop = 0;
  float Internal_previewOffsetBot = 0;
  std::int16_t Internal_multiLevelHisto = 0;
  std::int16_t Internal_iKPR_OffsetX = 0;
  std::int16_t Internal_iKPR_OffsetY = 0;
  std::uint32_t Internal_CMYK_Preview_GM_Color = 0;
  std::uint8_t Internal_Mask_Mode = 1;
  std::uint8_t Internal_RedEye_Mask_Mode = 4;
  bool Internal_DSC_Expert_Mode_On = false;
  std::int32_t Internal_DSC_Display_Mode = 1;
  std::int8_t Internal_autoSatStrength = 0;

  // Opt_Exposure
  float Exposure_Factor = 1;
  std::uint16_t Exposure_Red = 10;
  std::uint16_t Exposure_Green = 10;
  std::uint16_t Exposure_Blue = 10;
  bool Exposure_Calibrated = false;
  float Exposure_Last_Prescan_Factor = 1;
  std::int16_t Exposure_KodakDCS_Exposure = 0;
  std::int16_t Exposure_KodakDCS_LightSrc = 1;
  std::int16_t Exposure_KodakDCS_Look = 1;

  // Opt_SaveFile
  bool SaveFile_From_Album = false;
  bool SaveFile_To_Album = false;
  bool SaveFile_Batch = false;
  bool SaveFile_To_File = false;
  std::int32_t SaveFile_FileFormat = 0;
  bool SaveFile_Reset_FileExt_ID = true;
  std::int16_t SaveFile_Save_FileExt_ID = 0;
  bool SaveFile_Do_Padding = true;
  bool SaveFile_Ignore_Frame_Names = false;
  bool SaveFile_Batch_Saved = false;
  bool SaveFile_ToFile_Saved = false;

  // Opt_DontWarn
  bool DontWarn_Sync_With_Host = false;
  bool DontWarn_No_Red_Eye = false;
  bool DontWarn_MultiScan = false;
  bool DontWarn_VarobrinSS120 = false;
  bool DontWarn_Auto_Overview = false;
  bool DontWarn_Confirm_Print = false;
  bool DontWarn_No_Gravimo = false;
  bool DontWarn_OvrwrSet_ForBasic = false;
  bool AutoIT8Calib = true;
  bool CustomICCNameInIT8Calib = true;
  bool DontWarn_UntestMultExpos = false;

  // Opt_CMS
  std::string CMS_Profile_Scan_R;
  std::string CMS_Profile_Scan_T;
  std::string CMS_Profile_Kodachrome;
  std::string CMS_Profile_Internal;
  std::string CMS_Profile_Grey;
  std::string CMS_Profile_Printer;
  std::uint32_t CMS_Rendering_Intent = 0;  ///< as profiles number them
  bool CMS_Embed_Profile = true;
  std::string CMS_Plug_Play_CMYK;
  InputMatching CMS_Input_to_Internal = InputMatching::embeddedProfile;
  MonitorMatching CMS_Internal_to_Monitor = MonitorMatching::none;
  OutputColor CMS_Internal_to_Output = OutputColor::rgb;
  bool CMS_Color_Blind = false;
  std::string CMS_CMYK_Tab;
  std::string CMS_Last_Calib_Reflective;
  std::string CMS_Last_Calib_Transperancy;
  bool CMS_Scanner_Calib_For_WMPro = true;
  std::string CMS_Individual_Profile;

  // Opt_Special
  std::uint8_t Special_Half_Toning = 0;    ///< 0 = none, otherwise one of the source's screens
  std::uint8_t Special_Colour_Filter = 0;  ///< white, red, green, blue
  std::int32_t Special_Aperture = 0;
  bool Special_Fast_Prescan = false;
  bool Special_Fast_Scan = false;
  bool Special_Prescan_Monochrome = false;
  bool Special_Superfine_Scan = false;
  bool Special_Fast_FireWire = false;
  bool Special_Limit_Gammaslope = false;
  std::int32_t Special_FS_Preview_Type = 2;  ///< 2 fills the screen, 3 shows pixels 1:1
  bool Special_Fast_ADF_Scan = false;
  bool Special_Auto_On_ADF = true;
  bool Special_Ignore_Focus_Err = false;
  bool Special_AF_Prescan_Off = false;
  std::int16_t Special_Lamp_Lighness_Main = 0;
  std::int16_t Special_Lamp_Lighness_Red = 0;
  std::int16_t Special_Lamp_Lighness_Green = 0;
  std::int16_t Special_Lamp_Lighness_Blue = 0;
  std::string Special_Kavro_Gain_Cali;
  std::string Special_Album_Folder;
  std::int32_t Special_Max_CacheSize = 1000;  ///< megabytes
  bool Special_Use_QuMoTT = true;
  bool Special_isNotFirstLaunch = false;
  bool Special_Detect_Orientation = true;
  std::int32_t Special_Landscape_BatchID = 1;
  std::int32_t Special_Portrait_BatchID = 1;
  double Special_iKPR_IR_GammaPositive = 1.8;
  double Special_iKPR_IR_GammaNegative = 1.8;
  std::int32_t Special_preferredProfileKind_mismatch = 1;
  std::int32_t Special_preferredProfileKind_missing = 0;
  std::string Special_preferredProfile_path;
  bool Special_cmPolicies_askMissing = true;
  bool Special_cmPolicies_askMismatch = true;
  double Internal_FilmStripOffset = 0;
  bool Internal_IsInMARLDMode = false;
  std::int16_t Internal_holderType = 0;
  std::uint32_t Internal_frameColor = 255;  ///< red in the lowest byte
  std::int16_t Internal_findFrameInset = 0;

  /// Tells whether new frames of this material get automatic contrast.
  bool& autoContrast(bool isTransparency) { return isTransparency ? Auto_Contrast_Transp : Auto_Contrast; }

  bool operator==(const PreferencesRecord&) const = default;
};

/// What some defaults depend on.
struct PreferenceSurroundings {
  bool hostIsLauncher = false;
  bool hostShowsColors = false;   ///< the host offers to display pixels in true colours
  std::string internalProfile{};  ///< empty when the usual working profile isn't installed
  std::string temporaryFolder{};
  std::string albumFolder{};

  // Of the image source.
  bool negative = false;
  bool lampOff = false;
  bool autofocusOff = false;
  bool fastPrescan = false, fastScan = false;
  std::uint8_t colorFilter = 0;
  std::array<std::int16_t, 4> lampLightness{};  ///< all, red, green, blue
};

PreferencesRecord defaultPreferences(const PreferenceSurroundings& surroundings);

/// Tells whether colour frames are delivered as RGB. `isRgbProfile` opens a profile and looks at its colour
/// space.
bool isOutputRgb(const PreferencesRecord& preferences,
                 const std::function<bool(const std::string& profile)>& isRgbProfile);
