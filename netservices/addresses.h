#pragma once

#include <QByteArray>
#include <QUrl>
#include <string>

#include "interfaces/netporter_request.h"

/// Who asks, and which server.
struct ServiceCaller {
  ServiceCaller(const NetporterRequest& request, const std::string& itsServer);

  /// The path begins with a slash, and may have a query.
  QUrl addressOf(const std::string& path) const;

  std::string server;
  int product, editionLevel, pluginKind;
  std::string version, editionTag;
};

/// The form that asks for a newer version.
QByteArray updateQueryOf(const ServiceCaller& caller);

// The maker's pages.
QUrl checkOnlinePage(const ServiceCaller& caller, const std::string& keyword);
QUrl featuresPage(const ServiceCaller& caller);
QUrl documentationPage(const ServiceCaller& caller);
QUrl forumPage(const ServiceCaller& caller);

/// A reference file is called so on the server and on the disk.
std::string referenceFileNameOf(const std::string& referenceName);
QUrl referenceAddress(const ServiceCaller& caller, const std::string& fileName);
