#pragma once

#include <QUrl>
#include <string>

#include "netservices/addresses.h"

class QWidget;

/// Opens a page or a document with the desktop's program for it. When that fails, a message gives the
/// address.
void openOnDesktop(QWidget* owner, const QUrl& address);

void openUpgradePage(QWidget* owner, const ServiceCaller& caller);
void openToolsPage(QWidget* owner, const ServiceCaller& caller);

/// Starts the player beside the library, if there is one, and doesn't wait for it.
void startMoviePlayer(int language, const std::string& movie);
