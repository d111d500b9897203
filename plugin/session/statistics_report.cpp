#include "session/statistics_report.h"

#include "colormanagement/separation/separation_list.h"
#include "document/new_frames.h"
#include "pipeline/image_run.h"
#include "pipeline/steps/color_steps.h"
#include "session/report/settings_report.h"
#include "session/session.h"

namespace {

std::string describeProfile(const std::string& stored) {
  return stored.empty() ? "" : CblIcmProfile(stored).getDescription();
}

bool isRgbProfile(const std::string& path) {
  const std::optional<ProfileKind> kind = readProfileKind(CblIcmProfile(path));
  return kind && kind->space == ProfileSpace::rgb;
}

std::string describeSeparation(const std::string& chosen) {
  const std::string name = separationName(chosen), profile = separationProfilePath(chosen);
  if (resolveSeparationPath(name).empty()) return "";
  return profile.empty() ? name : describeProfile(profile);
}

ReportFacts reportFactsOf(const Session& session) {
  const PreferencesRecord& preferences = session.preferences();
  ReportFacts facts{
      .defaultSettings =
          session.appStore().getRecordName(settingsSetType, preferences.Internal_defaultSettingRsrcId),
      .optionSet = session.appStore().getRecordName(optionSetType, preferences.Internal_saveOptRsrcId),
      .activeGamma = session.picture().activeGamma,
      .hostIsLauncher = session.host().isStandaloneHost(),
      .reflectiveProfile = describeProfile(preferences.CMS_Profile_Scan_R),
      .transparencyProfile = describeProfile(preferences.CMS_Profile_Scan_T),
      .internalProfile = describeProfile(preferences.CMS_Profile_Internal),
      .outputProfile = describeProfile(preferences.CMS_Profile_Printer),
      .embeddedProfile = session.image().embeddedProfile.getDescription(),
      .separation = describeSeparation(preferences.CMS_Plug_Play_CMYK),
      .outputIsRgb = isOutputRgb(preferences, isRgbProfile),
      .hasAutofocus = session.device().controls.focus != ScannerControls::Focus::none};
  // A frame that can't be delivered has no profile; the rest of the report may tell why.
  (void)attempt([&] {
    facts.profileToEmbed =
        describeDelivery(session.orderFor(session.frames().front())).profile.getDescription();
  });
  return facts;
}

}  // namespace

std::string statisticsReport(const Session& session) {
  const ReportFacts facts = reportFactsOf(session);
  std::string report = writeSettingsReport(session.preferences(), facts);
  for (int number = 1; const FrameSettings& frame : session.frames()) {
    report += writeFrameReport(frame, number++, session.preferences(), facts,
                               toneConditionsOf(session.orderFor(frame)));
  }
  return report;
}
