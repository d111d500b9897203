#pragma once

#include "mainwindow/help/help_links.h"

class QWidget;

/// An item of the help menu.
struct HelpChoice {
  HelpKind kind;
  std::string key, text;
};
/// Gives the entries and their variants that the lists know.
std::vector<HelpChoice> helpChoices(const HelpLinks& links, const std::vector<HelpMenuEntry>& entries);

/// Tells whether one of the topic's files is installed.
bool hasHelp(const HelpLinks& links, int topic);
/// Opens the topic's file with the desktop's program for it; of several, the one that the user chooses.
void showHelpMenu(const HelpLinks& links, int topic, QWidget& owner);

/// Plays the movie that an installation may have left among the user's data.
void showFirstLaunchMovie(QWidget& owner);
