/*
 * Records the addresses that are opened through QDesktopServices, encoded and in their order,
 * instead of showing them. It handles the https and file schemes for as long as it lives.
 */
#pragma once

#include <QDesktopServices>
#include <QObject>
#include <QUrl>
#include <string>
#include <vector>

/// Stands in for the desktop's browser and viewers.
class TestBrowser : public QObject {
  Q_OBJECT
 public:
  TestBrowser() {
    for (const char* scheme : {"https", "file"}) QDesktopServices::setUrlHandler(scheme, this, "open");
  }
  ~TestBrowser() override {
    for (const char* scheme : {"https", "file"}) QDesktopServices::unsetUrlHandler(scheme);
  }
  Q_INVOKABLE void open(const QUrl& address) { opened.push_back(address.toEncoded().toStdString()); }

  std::vector<std::string> opened;
};
