#include "colormanagement/separation/separation.h"
#include "colormanagement/ui/profile_combo.h"
#include "document/run_settings_of.h"
#include "mainwindow/options/missing_profiles.h"
#include "mainwindow/options/options_page.h"
#include "pipeline/steps/output_space.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/help_button.h"
#include "widgets/controls/path_label.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"
#include "widgets/windows/hints.h"

namespace {

enum ColorItem {
  inputMatching = 1139,
  outputMatching = 1140,
  monitorMatching = 1141,
  intent = 1142,
  separation = 1151,
  printProfile = 1264,
  workingProfile = 1266,
  printerProfile = 1268,
  filmProfile = 1270,
  greyProfile = 1275,
  colorHelp = 1375,
  embeds = 1433,
  profileToEmbed = 1436,
  embeddedProfile = 1438,
  assignedMatching = 1440,
  assignedProfile = 1442,
  asksWhenMissing = 1485,
  asksWhenDifferent = 1487,
  assignProfile = 1490,
};
constexpr int colorTips = 343;
constexpr std::initializer_list<Text> monitorTexts = {Text::noMonitorMatching, Text::monitorByProfile,
                                                      Text::monitorAutomatic},
                                      outputTexts = {Text::outputRgb, Text::outputByProfile, Text::outputLab,
                                                     Text::outputBySeparation},
                                      intentTexts = {Text::intentPerceptual, Text::intentRelative,
                                                     Text::intentSaturation, Text::intentAbsolute};
constexpr int hostMonitorEntry = 3, lastOutputEntry = 4;

std::string nameOf(const CblIcmProfile& profile) {
  std::string name = profile.getDescription();
  if (name.empty()) name = getFileNamePart(profile.getPath());
  return name.empty() ? stringText(Text::noProfile) : name;
}

/// A text that may be longer than the dialog is wide.
Node fact(int id) {
  return control<CblPathLabel>(id).stretched();
}

class ColorOptionsPage : public OptionsPage {
 public:
  explicit ColorOptionsPage(OptionsEdit* edited) : OptionsPage(*edited) {
    setContent(column({matchingGroup(), profileGroup(), pictureGroup(), space()}));
    registerDialogToolTips(*this, colorTips);
    showRow(*this, printProfile, options_.device().takesPrints);
    showRow(*this, filmProfile, options_.device().takesFilm);
    comboSetItemStyle(*this, monitorMatching, hostMonitorEntry, {.disabled = !session().host().showsColors});
    for (int entry = 2; entry <= lastOutputEntry; ++entry)
      comboSetItemStyle(*this, outputMatching, entry, {.disabled = session().host().isHostPPUB()});
    options_.watch(*this, [this](const Options& options) {
      enableProfiles(options);
      showPictureFacts();
    });
    disableWhileEditingJob({monitorMatching, embeds});
  }

 private:
  const Session& session() const { return options_.workbench().session(); }

  Node matchingGroup() const {
    return group(
        "Farb-Management",
        {row({label(color_label::input),
              combo(inputMatching,
                    texts({Text::noMatching, Text::matchingByProfile, Text::inputByEmbeddedProfile}))
                  .chooses(options_, &Options::CMS_Input_to_Internal,
                           {InputMatching::none, InputMatching::profile, InputMatching::embeddedProfile}),
              helpButton(colorHelp, colorTips)}),
         row({label("Profildifferenz"),
              switchRow(asksWhenDifferent, "nachfragen", &Options::Special_cmPolicies_askMismatch)}),
         row({label("fehlendes Profil"),
              switchRow(asksWhenMissing, "nachfragen", &Options::Special_cmPolicies_askMissing)}),
         row({label(color_label::monitor), combo(monitorMatching, texts(monitorTexts))
                                               .bound(options_, &Options::CMS_Internal_to_Monitor)}),
         row({label(color_label::output),
              combo(outputMatching, texts(outputTexts))
                  .chooses(options_, &Options::CMS_Internal_to_Output,
                           {OutputColor::rgb, OutputColor::profile, OutputColor::lab, OutputColor::cmyk})})});
  }

  Node profileGroup() const {
    const auto profileRow = [this](const std::string& text, ColorItem id, ProfileUse use,
                                   std::string Options::*field) {
      return row({label(text), profileCombo(id, use, options_, field)});
    };
    ScanMode prints, film;
    film.transparency = true;
    film.kodachrome = options_->Internal_Kodachrome;
    return group(
        "Profile für ICM",
        {profileRow(color_label::scanner(options_.device(), prints), printProfile, ProfileUse::input,
                    &Options::CMS_Profile_Scan_R),
         profileRow(color_label::scanner(options_.device(), film), filmProfile, ProfileUse::input,
                    film.kodachrome ? &Options::CMS_Profile_Kodachrome : &Options::CMS_Profile_Scan_T),
         profileRow(color_label::working, workingProfile, ProfileUse::working,
                    &Options::CMS_Profile_Internal),
         profileRow("Grau", greyProfile, ProfileUse::grey, &Options::CMS_Profile_Grey),
         profileRow(color_label::printer, printerProfile, ProfileUse::printer, &Options::CMS_Profile_Printer),
         profileRow(color_label::separation, separation, ProfileUse::separation,
                    &Options::CMS_Plug_Play_CMYK),
         row({label("Rendering Intent"),
              combo(intent, texts(intentTexts)).bound(options_, &Options::CMS_Rendering_Intent)})});
  }

  Node pictureGroup() const {
    return group("Dieses Bild", {row({label("eingebettetes Profil"), fact(embeddedProfile)}),
                                 row({label(color_label::input), fact(assignedMatching)}),
                                 row({label("Eingabeprofil"), fact(assignedProfile)}),
                                 row({label("einzubettendes Profil"), fact(profileToEmbed)}),
                                 row({switchRow(embeds, "ICC-Profil einbetten", &Options::CMS_Embed_Profile),
                                      button(assignProfile, "Profil zuweisen ...")})});
  }

  /// Only profiles that something uses can be chosen. A negative takes no input profile.
  void enableProfiles(const Options& options) const {
    const ScanMode& mode = session().mode();
    const InputMatching input = options.CMS_Input_to_Internal;
    const OutputColor output = options.CMS_Internal_to_Output;
    const bool usesScanner =
        !mode.negative && (input == InputMatching::none || input == InputMatching::profile);
    enableDlgItem(*this, inputMatching, !mode.negative);
    enableDlgItem(*this, asksWhenDifferent, input == InputMatching::profile);
    enableDlgItem(*this, asksWhenMissing, input == InputMatching::embeddedProfile);
    enableDlgItem(*this, printProfile, usesScanner && !mode.transparency);
    enableDlgItem(*this, filmProfile, usesScanner && mode.transparency);
    enableDlgItem(*this, printerProfile, output == OutputColor::profile);
    enableDlgItem(*this, separation, output == OutputColor::cmyk);
    enableDlgItem(*this, assignProfile, !mode.negative);
  }

  void showPictureFacts() const {
    using Kind = ProfileAssignment::Kind;
    const Kind kind = session().profileAssignment().kind;
    setDlgItemText(*this, embeddedProfile, nameOf(session().image().embeddedProfile));
    setDlgItemText(*this, assignedProfile, nameOf(session().profileAssignment().profile));
    setDlgItemText(*this, assignedMatching,
                   stringText(kind == Kind::embedded ? Text::inputByEmbeddedProfile
                              : kind == Kind::other  ? Text::matchingByProfile
                                                     : Text::noMatching));
    CblIcmProfile delivered;
    (void)attempt([&] { delivered = outputProfileOf(session().orderFor(options_.workbench().frame())); });
    setDlgItemText(*this, profileToEmbed, nameOf(delivered));
  }

  void dropUnusableSeparation() {
    if (options_->CMS_Plug_Play_CMYK.empty()) return;
    const Outcome outcome =
        attempt([this] { loadSeparation(runSettingsOf(options_.value()).colors, session().workingSpace()); });
    if (!outcome.hasFailed()) return;
    options_.change([](Options& options) { options.CMS_Plug_Play_CMYK.clear(); });
    showError(outcome.reason, window());
  }

  void tellThatHostShowsColors() {
    bool isTickedOff = options_->DontWarn_Sync_With_Host;
    if (isTickedOff || options_->CMS_Internal_to_Monitor != MonitorMatching::host) return;
    showNotice(window(), stringText(Text::hostShowsColors), isTickedOff);
    options_.change([&](Options& options) { options.DontWarn_Sync_With_Host = isTickedOff; });
  }

  void onCommand(int id) override {
    if (id == separation) dropUnusableSeparation();
    if (id == monitorMatching || (id == workingProfile && !options_->CMS_Profile_Internal.empty()))
      tellThatHostShowsColors();
    if (id != assignProfile) return;
    const SourceImage& image = session().image();
    ProfileQuestion question = profileQuestionFor(options_.value(), image.path, image.embeddedProfile);
    question.lastKind = session().profileAssignment().kind;
    if (image.profile.isValidFile()) question.lastChosen = image.profile;
    question.isUsersWish = true;
    options_.askForProfile(window(), question);
  }
};

}  // namespace

Node colorOptionsPage(int id, OptionsEdit& options) {
  return control<ColorOptionsPage>(id, &options);
}
