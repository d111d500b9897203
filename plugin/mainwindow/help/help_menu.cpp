#include "mainwindow/help/help_menu.h"

#include <QCursor>
#include <QDesktopServices>
#include <QUrl>
#include <algorithm>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "widgets/controls/hyperlink.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/popup.h"

namespace {

void tellFileIsMissing(const HelpLinks& links, const HelpChoice& choice, QWidget& owner) {
  const bool isDocument = choice.kind == HelpKind::document;
  const std::string onWeb = links.webLink(choice.kind, choice.key);
  if (onWeb.empty()) {
    showAlertDialog(&owner, AlertIcon::information, stringText(Text::helpFileNotFound),
                    links.path(choice.kind, choice.key));
    return;
  }
  CblHelpLinkDialog(&owner, stringText(Text::helpFileNotFound),
                    {stringText(isDocument ? Text::documentOnWeb : Text::movieOnWeb), onWeb},
                    {stringText(isDocument ? Text::documentInstaller : Text::movieInstaller),
                     links.installerLink(choice.kind)})
      .runModal();
}

void openHelpFile(HelpKind kind, const std::string& path, QWidget& owner) {
  if (QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path)))) return;
  showError(fillText(kind == HelpKind::document ? Text::noPdfReader : Text::noMoviePlayer, {path}), &owner);
}

void open(const HelpLinks& links, const HelpChoice& choice, QWidget& owner) {
  const std::string path = links.path(choice.kind, choice.key);
  fileExists(path) ? openHelpFile(choice.kind, path, owner) : tellFileIsMissing(links, choice, owner);
}

}  // namespace

void showFirstLaunchMovie(QWidget& owner) {
  const std::string path = joinPath(getAppDataFolder(), "FirstLaunchMovie.mov");
  if (fileExists(path)) openHelpFile(HelpKind::movie, path, owner);
}

std::vector<HelpChoice> helpChoices(const HelpLinks& links, const std::vector<HelpMenuEntry>& entries) {
  const bool isMixed =
      std::ranges::adjacent_find(entries, std::not_equal_to(), &HelpMenuEntry::kind) != entries.end();
  std::vector<HelpChoice> choices;
  for (const auto& [kind, key, label, hasVariants] : entries) {
    std::string text = stringText(label);
    if (isMixed) text += kind == HelpKind::document ? " PDF" : " Movie";
    if (links.has(key)) choices.push_back({kind, key, text.empty() && hasVariants ? " Advanced" : text});
    if (hasVariants && links.has(key + "Simple")) choices.push_back({kind, key + "Simple", text + " Simple"});
  }
  return choices;
}

bool hasHelp(const HelpLinks& links, int topic) {
  return std::ranges::any_of(helpChoices(links, helpOnTopic(topic)), [&](const HelpChoice& choice) {
    return fileExists(links.path(choice.kind, choice.key));
  });
}

void showHelpMenu(const HelpLinks& links, int topic, QWidget& owner) {
  const std::vector<HelpChoice> choices = helpChoices(links, helpOnTopic(topic));
  MenuEntries menu;
  for (const HelpChoice& choice : choices) menu.push_back({int(menu.size()) + 1, choice.text});
  const std::size_t chosen =
      menu.size() > 1 ? std::size_t(choosePopupEntry(owner, QCursor::pos(), menu)) : menu.size();
  if (chosen != 0) open(links, choices[chosen - 1], owner);
}
