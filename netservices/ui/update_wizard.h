#pragma once

#include <optional>
#include <string>

#include "netservices/addresses.h"
#include "netservices/file_download.h"
#include "netservices/update_answer.h"
#include "widgets/dialog.h"

/// Asks the server for a newer version, and saves it on the desktop. Nothing is sent before the user goes on
/// from the first page, and what is saved is never run.
class CblUpdateWizard : public CblDialog {
 public:
  /// The titles in the string table stand in this order.
  enum class Page { welcome, checking, offer, downloading, saved, error, upToDate };
  enum Item {
    next = 1004,
    title = 1005,
    text = 1006,
    detail = 1007,
    meter = 1008,
    facts = 1010,
    fileName = 1011,
    fileSize = 1013,
    offeredVersion = 1017,
    date = 1019
  };

  CblUpdateWizard(QWidget* owner, const ServiceCaller& caller);
  Page page() const { return page_; }

 private:
  Node describe() const;
  void onCommand(int id) override;
  void closeEvent(QCloseEvent* event) override;

  void ask();
  void takeAnswer(const Outcome& outcome, bool takesAnyVersion);
  void showOffer();
  void download();
  void takeDownload(const Outcome& outcome);
  void cancel(bool closes);
  void showPage(Page page, const std::string& message, const std::string& secondLine = {});
  bool isAtEnd() const { return page_ >= Page::saved; }

  const ServiceCaller& caller_;
  Page page_ = Page::welcome;
  std::string answer_;
  std::optional<UpdateOffer> offer_;
  std::optional<Transfer> query_;
  std::optional<FileDownload> download_;
};
