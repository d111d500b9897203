/*
 * Turns the preferences record into an XML tree and back. Each group of options has a function
 * that lists its fields, and listPreferences runs these under the element names of the groups, for
 * writing and reading alike. Reading fills the caller's record in place and leaves alone what the
 * document lacks; then getPreferences brings choices and one factor back into their ranges. A new
 * field needs a line in one of the lists, or it is neither saved nor loaded.
 */
#include "settings/documents/preferences_document.h"

#include <algorithm>

#include "settings/documents/xml_fields.h"
#include "settings/preferences.h"

namespace {

// Fields and elements have the same names.
#define VALUE(name) fields.value(#name, preferences.name)
// For fields that hold several numbers; a document with fewer of them changes just the first ones.
// In both macros #name makes the C++ field name the element name, so renaming a field means that
// its value in existing documents is no longer found.
#define VALUES(name) fields.values(#name, preferences.name)

// The order of the lines in these lists is the order of the elements in a written document.
void listGeneralOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(General_Colour_Model_RGB);
  // Takes over any number at first; getPreferences puts the usual unit in place of one outside the
  // known units.
  VALUE(General_Measure_Units);
  VALUE(General_Measure_Units_I);
  VALUE(General_Measure_Units_A);
  VALUE(General_Colour_Model);
  VALUE(General_Colour_Model_RGBModel);
  VALUE(General_Append_ImageNo_Batch);
  VALUE(General_Densio_Radius);
  VALUE(General_Interpolation);
  VALUE(General_Preview_Light);
  VALUE(General_Scratch_Disk);
  VALUE(General_Gamma_R);
  VALUE(General_Gamma_T);
  VALUE(General_GammaForKST);
  VALUE(General_Gamma_WM);
  VALUE(General_Gamma_48Bit);
  // Limited to 1 to 2.5 after reading, in getPreferences.
  VALUE(General_Q_Factor);
  VALUE(General_Reopen_BL);
  VALUE(General_Open_GXT_Start);
  VALUE(General_Launch_Viewer);
  VALUE(General_No_Realtime);
  VALUE(General_Size_SoftMask);
  VALUE(General_Keep_Setting);
  VALUE(General_Large_Prescan);
}

void listAutoOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(Auto_Use_Level_Thr_White);
  VALUE(Auto_Use_Level_Thr_Black);
  VALUE(Auto_Threshold_White);
  VALUE(Auto_Threshold_Black);
  VALUE(Auto_Threshold_White_WM);
  VALUE(Auto_Threshold_Black_WM);
  VALUE(Auto_Light);
  VALUE(Auto_Shadow);
  VALUE(Auto_Highlight_Offset);
  VALUE(Auto_Shadow_Offset);
  VALUE(Auto_No_ColourCase_Remove);
  VALUE(Auto_ColourCase_Remove);
  VALUE(Auto_AutoFrame_Inset);
  VALUE(Auto_MiddleFactor_Light);
  VALUE(Auto_MiddleFactor_Shadow);
  VALUE(Auto_Contrast);
  VALUE(Auto_On_Open);
  VALUE(Auto_With_ADF);
  VALUE(AutoFrame_With_ADF);
  VALUE(Auto_Use_DPV);
  VALUE(Auto_MidPip_Fixed_Use);
  VALUE(Auto_MidPip_Fixed_Val);
  VALUE(Auto_Contrast_Transp);
  VALUE(Auto_Filter_Preview_Moire);
  VALUE(Auto_Lamp_Off_Active);
  VALUE(Auto_Lamp_Off_Min);
  // Belongs to the Opt_Auto element in spite of its prefix. A field is looked up within its group,
  // so moving this line to listSpecialOptions would lose the value in existing documents.
  VALUE(Special_NegAuto_Highlight);
}

void listInternalOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(Internal_Negative);
  VALUE(Internal_Negative_Nikon);
  VALUE(Internal_Kodachrome);
  VALUE(Internal_ShowRotate);
  VALUE(Internal_Calibration);
  VALUE(Internal_unsharpPrevMonochrome);
  VALUE(Internal_Proplock);
  VALUES(Internal_Target);
  VALUES(Internal_Range);
  VALUES(Internal_Matrix);
  VALUES(Internal_Saturation);
  // Checked against the range of SelectiveKind once everything is read.
  VALUE(Internal_CM_Type_Used);
  VALUES(Internal_CM6Matrix);
  VALUES(Internal_CM12Matrix);
  VALUES(Internal_fixPipColMod);
  VALUE(Internal_Show_CM6ETs);
  VALUE(Internal_Lock);
  VALUE(Internal_MaxAdfScans);
  VALUE(Internal_CarrierIndex);
  VALUE(Internal_defaultSettingRsrcId);
  VALUE(Internal_saveOptRsrcId);
  VALUE(Internal_previewOffsetTop);
  VALUE(Internal_previewOffsetBot);
  VALUE(Internal_multiLevelHisto);
  VALUE(Internal_iKPR_OffsetX);
  VALUE(Internal_iKPR_OffsetY);
  VALUE(Internal_CMYK_Preview_GM_Color);
  VALUE(Internal_Mask_Mode);
  VALUE(Internal_RedEye_Mask_Mode);
  VALUE(Internal_DSC_Expert_Mode_On);
  VALUE(Internal_DSC_Display_Mode);
  VALUE(Internal_autoSatStrength);
}

void listExposureOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(Exposure_Factor);
  VALUE(Exposure_Red);
  VALUE(Exposure_Green);
  VALUE(Exposure_Blue);
  VALUE(Exposure_Calibrated);
  VALUE(Exposure_Last_Prescan_Factor);
  VALUE(Exposure_KodakDCS_Exposure);
  VALUE(Exposure_KodakDCS_LightSrc);
  VALUE(Exposure_KodakDCS_Look);
}

void listSaveFileOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(SaveFile_From_Album);
  VALUE(SaveFile_To_Album);
  VALUE(SaveFile_Batch);
  VALUE(SaveFile_To_File);
  VALUE(SaveFile_FileFormat);
  VALUE(SaveFile_Reset_FileExt_ID);
  VALUE(SaveFile_Save_FileExt_ID);
  VALUE(SaveFile_Do_Padding);
  VALUE(SaveFile_Ignore_Frame_Names);
  VALUE(SaveFile_Batch_Saved);
  VALUE(SaveFile_ToFile_Saved);
}

void listDontWarnOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(DontWarn_Sync_With_Host);
  VALUE(DontWarn_No_Red_Eye);
  VALUE(DontWarn_MultiScan);
  VALUE(DontWarn_VarobrinSS120);
  VALUE(DontWarn_Auto_Overview);
  VALUE(DontWarn_Confirm_Print);
  VALUE(DontWarn_No_Gravimo);
  VALUE(DontWarn_OvrwrSet_ForBasic);
  // This field and the next have no DontWarn prefix but are stored in this group all the same, and
  // have to stay here to be found.
  VALUE(AutoIT8Calib);
  VALUE(CustomICCNameInIT8Calib);
  VALUE(DontWarn_UntestMultExpos);
}

void listCMSOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(CMS_Profile_Scan_R);
  VALUE(CMS_Profile_Scan_T);
  VALUE(CMS_Profile_Kodachrome);
  VALUE(CMS_Profile_Internal);
  VALUE(CMS_Profile_Grey);
  VALUE(CMS_Profile_Printer);
  // Held to 0 to 3 after reading; another number gives way to the usual intent.
  VALUE(CMS_Rendering_Intent);
  VALUE(CMS_Embed_Profile);
  VALUE(CMS_Plug_Play_CMYK);
  // This and the next two are choices that getPreferences checks. A wrong one here switches input
  // matching off instead of going back to the usual choice.
  VALUE(CMS_Input_to_Internal);
  VALUE(CMS_Internal_to_Monitor);
  VALUE(CMS_Internal_to_Output);
  VALUE(CMS_Color_Blind);
  VALUE(CMS_CMYK_Tab);
  VALUE(CMS_Last_Calib_Reflective);
  VALUE(CMS_Last_Calib_Transperancy);
  VALUE(CMS_Scanner_Calib_For_WMPro);
  VALUE(CMS_Individual_Profile);
}

void listSpecialOptions(XmlFields fields, PreferencesRecord& preferences) {
  VALUE(Special_Half_Toning);
  VALUE(Special_Colour_Filter);
  VALUE(Special_Aperture);
  VALUE(Special_Fast_Prescan);
  VALUE(Special_Fast_Scan);
  VALUE(Special_Prescan_Monochrome);
  VALUE(Special_Superfine_Scan);
  VALUE(Special_Fast_FireWire);
  VALUE(Special_Limit_Gammaslope);
  VALUE(Special_FS_Preview_Type);
  VALUE(Special_Fast_ADF_Scan);
  VALUE(Special_Auto_On_ADF);
  VALUE(Special_Ignore_Focus_Err);
  VALUE(Special_AF_Prescan_Off);
  VALUE(Special_Lamp_Lighness_Main);
  VALUE(Special_Lamp_Lighness_Red);
  VALUE(Special_Lamp_Lighness_Green);
  VALUE(Special_Lamp_Lighness_Blue);
  VALUE(Special_Kavro_Gain_Cali);
  VALUE(Special_Album_Folder);
  VALUE(Special_Max_CacheSize);
  VALUE(Special_Use_QuMoTT);
  VALUE(Special_isNotFirstLaunch);
  VALUE(Special_Detect_Orientation);
  VALUE(Special_Landscape_BatchID);
  VALUE(Special_Portrait_BatchID);
  VALUE(Special_iKPR_IR_GammaPositive);
  VALUE(Special_iKPR_IR_GammaNegative);
  VALUE(Special_preferredProfileKind_mismatch);
  VALUE(Special_preferredProfileKind_missing);
  VALUE(Special_preferredProfile_path);
  VALUE(Special_cmPolicies_askMissing);
  VALUE(Special_cmPolicies_askMismatch);
  // From here on the names begin with Internal_, but their place in the document is Opt_Special,
  // not Opt_Internal.
  VALUE(Internal_FilmStripOffset);
  VALUE(Internal_IsInMARLDMode);
  VALUE(Internal_holderType);
  VALUE(Internal_frameColor);
  VALUE(Internal_findFrameInset);
}

#undef VALUE
#undef VALUES

// Pairs each group element with the function that lists its fields. The order of the table is the
// order of the groups when writing. A function that is missing here would leave its whole group
// out of the document, in both directions.
void listPreferences(XmlFields fields, PreferencesRecord& preferences) {
  using ListGroup = void (*)(XmlFields, PreferencesRecord&);
  constexpr std::pair<const char*, ListGroup> groups[] = {
      {"Opt_General", listGeneralOptions},   {"Opt_Auto", listAutoOptions},
      {"Opt_Internal", listInternalOptions}, {"Opt_Exposure", listExposureOptions},
      {"Opt_SaveFile", listSaveFileOptions}, {"Opt_DontWarn", listDontWarnOptions},
      {"Opt_CMS", listCMSOptions},           {"Opt_Special", listSpecialOptions},
  };
  fields.group("Prefs_Options", [&](XmlFields options) {
    for (const auto& [name, listGroup] : groups) {
      // The pair's function is copied into the lambda as list, while the record is taken by
      // reference, so that reading reaches the caller's record.
      options.group(name, [&, list = listGroup](XmlFields group) { list(group, preferences); });
    }
  });
}

// Both ends are allowed. The comparison goes by the order of the values, so an enumerator added
// beyond last is replaced by the fallback until the call names the new end.
template <class Choice>
void checkChoice(Choice& choice, Choice first, Choice last, Choice fallback) {
  if (choice < first || choice > last) choice = fallback;
}

}  // namespace

XmlDocument putPreferences(const PreferencesRecord& preferences) {
  XmlDocument document;
  document.root.name = "Preferences";
  // The lists take a changeable reference because they also read, so writing works on a copy and
  // the caller's record stays const.
  PreferencesRecord written = preferences;
  listPreferences(XmlFields::writingTo(document.root), written);
  return document;
}

bool getPreferences(const XmlDocument& document, PreferencesRecord& preferences) {
  // Comes before any field is touched: after false the record is as the caller left it.
  if (document.root.name != "Preferences") return false;
  listPreferences(XmlFields::readingFrom(document.root), preferences);
  // Fresh defaults, not the caller's earlier values. If the record said inch and the document says
  // 99, the result is the default unit rather than inch.
  const PreferencesRecord usual;
  checkChoice(preferences.General_Measure_Units, MeasureUnit::inch, MeasureUnit::pixel,
              usual.General_Measure_Units);
  checkChoice(preferences.Internal_CM_Type_Used, SelectiveKind::sixSectors, SelectiveKind::twelveSectors,
              usual.Internal_CM_Type_Used);
  // A number outside the known ways of matching means no matching, whatever the default record
  // says.
  checkChoice(preferences.CMS_Input_to_Internal, InputMatching::none, InputMatching::embeddedProfile,
              InputMatching::none);
  checkChoice(preferences.CMS_Internal_to_Monitor, MonitorMatching::none, MonitorMatching::host,
              usual.CMS_Internal_to_Monitor);
  checkChoice(preferences.CMS_Internal_to_Output, OutputColor::rgb, OutputColor::cmyk,
              usual.CMS_Internal_to_Output);
  // The limits are written as unsigned because checkChoice takes one type for all four arguments;
  // a plain 0 would not compile beside an unsigned field.
  checkChoice(preferences.CMS_Rendering_Intent, 0U, 3U, usual.CMS_Rendering_Intent);
  // A document with 0 gives 1, one with 3 gives 2.5, and 2 stays as it is.
  preferences.General_Q_Factor = std::clamp(preferences.General_Q_Factor, 1.0, 2.5);
  return true;
}
