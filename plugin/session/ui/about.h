#pragma once

#include <functional>
#include <string>

class QWidget;
class TaggedRecordFile;

/// "6.6.2"
std::string getPluginFileVersion();
/// The same behind the program's name.
std::string getPluginVersionText();

/// Shows the program's picture while it starts, until `closeSplash`.
void showSplash();
void closeSplash();

/// What the maker offers on the internet. What is missing has no button.
struct InternetCommands {
  std::function<void()> openWebUpdate = {};
  std::function<void()> openToolsPage = {};
};

void showAbout(QWidget* owner, bool offersCredits, const InternetCommands& internet = {});
/// Shows the offers once a month, if there are any.
void showProductInfoIfDue(QWidget* owner, TaggedRecordFile& appStore, const InternetCommands& internet);
