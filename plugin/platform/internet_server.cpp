#include "platform/internet_server.h"

#include <QUrl>
#include <mutex>

#include "platform/configuration.h"
#include "platform/error_log.h"

std::string configuredServer() {
  std::string setting = configurationValue("Internet", "server");
  while (setting.ends_with('/')) setting.pop_back();
  if (setting.empty()) return {};
  if (setting.find("://") == std::string::npos) setting.insert(0, "https://");
  const QUrl server(QString::fromStdString(setting), QUrl::StrictMode);
  const QUrl hostAlone =
      server.adjusted(QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
  if (server.isValid() && server.scheme() == "https" && !server.host().isEmpty() && server == hostAlone)
    return server.toEncoded().toStdString();
  // The setting itself stays out of the log, since it may hold a password.
  static std::once_flag isLogged;
  std::call_once(isLogged, writeErrorLog,
                 "The server in the section [Internet] is ignored: it is no HTTPS host.");
  return {};
}
