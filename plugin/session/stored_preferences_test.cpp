#include "session/stored_preferences.h"

#include "document/run_settings_of.h"
#include "session/settings_documents.h"
#include "session/test_session.h"

namespace {

class StoredPreferences : public HomeTest {
 protected:
  StoredPreferences() { store_.open(appStorePath()); }

  PreferencesRecord storeAndLoad(const PreferencesRecord& preferences, const HostFacts& host = {}) {
    SettingsDocuments documents;
    LoadedPreferences none;
    EXPECT_TRUE(savePreferences(store_, documents, host, preferences, none) && documents.wait());
    return loadPreferences(store_, host).usable;
  }

  TaggedRecordFile store_;
};

TEST_F(StoredPreferences, RunsHaveTheSameDefaults) {
  EXPECT_EQ(runSettingsOf(PreferencesRecord()), RunSettings());
}

TEST_F(StoredPreferences, WhatTheOptionsWouldRefuseDoesNotLoad) {
  PreferencesRecord stored = factoryPreferences({}), expected = stored;
  const auto add = [&]<class Value>(Value PreferencesRecord::*field, std::type_identity_t<Value> faulty,
                                    std::type_identity_t<Value> sound) {
    stored.*field = faulty;
    expected.*field = sound;
  };
  using P = PreferencesRecord;
  add(&P::General_Gamma_R, 0, 0.4);
  add(&P::General_Gamma_48Bit, 9, 3);
  add(&P::General_Q_Factor, 0, 1);
  add(&P::General_Measure_Units, MeasureUnit(9), MeasureUnit::centimeter);
  add(&P::General_Scratch_Disk, at("gone"), expected.General_Scratch_Disk);
  add(&P::Special_Max_CacheSize, 900'000, 500'000);
  add(&P::Auto_MidPip_Fixed_Val, 0, 50);
  add(&P::Internal_Range, {250, 0}, {235, 255});
  add(&P::Internal_iKPR_OffsetX, 51, 0);
  add(&P::CMS_Profile_Internal, at("gone.icc"), expected.CMS_Profile_Internal);
  add(&P::CMS_Profile_Printer, at("gone.icc"), "");
  add(&P::CMS_Internal_to_Output, OutputColor::profile, OutputColor::rgb);
  add(&P::CMS_Internal_to_Monitor, MonitorMatching::host, MonitorMatching::profile);
  add(&P::Auto_Light, 50, 50);
  add(&P::Special_Album_Folder, "", expected.Special_Album_Folder);
  EXPECT_TRUE(storeAndLoad(stored) == expected);

  stored.CMS_Internal_to_Output = OutputColor::cmyk;
  EXPECT_EQ(storeAndLoad(stored).CMS_Internal_to_Output, OutputColor::cmyk);
  stored.CMS_Plug_Play_CMYK = "gone.icc";
  EXPECT_TRUE(storeAndLoad(stored) == expected);
}

TEST_F(StoredPreferences, ADamagedDocumentIsKeptAside) {
  storeAndLoad(factoryPreferences({}));
  std::string text = *readTextFile(preferencesDocumentPath());
  text[text.size() / 2] = '<';
  ASSERT_TRUE(writeTextFile(preferencesDocumentPath(), text));
  loadPreferences({}, {});
  EXPECT_FALSE(fileExists(preferencesDocumentPath() + ".damaged")) << "another instance has them";
  loadPreferences(store_, {});
  EXPECT_EQ(readTextFile(preferencesDocumentPath() + ".damaged"), text);
}

TEST_F(StoredPreferences, LauncherAndEditorsHaveTheirOwnTargets) {
  const HostFacts editor{.signature = host_signature::imageEditor};
  PreferencesRecord preferences = factoryPreferences(editor);
  preferences.SaveFile_Batch = true;
  preferences = storeAndLoad(preferences, editor);
  EXPECT_TRUE(preferences.SaveFile_Batch && !preferences.SaveFile_To_File);
  preferences = loadPreferences(store_, {}).usable;
  EXPECT_TRUE(!preferences.SaveFile_Batch && preferences.SaveFile_To_File);
}

}  // namespace
