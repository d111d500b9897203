#pragma once

#include <string>

class QWidget;

bool hasGuideMovie(const std::string& installationFolder);

/// Opens the launcher's movie with the program that plays such files, and says so when one of them is
/// missing. Without an entry in the configuration the movie stands below `installationFolder`.
void startGuideMovie(QWidget* owner, const std::string& installationFolder);
