/*
 * Fetches one reference file into a folder behind a modal dialog and tells the caller whether it
 * worked. The transfer's listener stores the outcome and ends the modal loop, and after that loop
 * the received file takes its final name. What is thrown on the way is shown to the user, whereas
 * a transfer that merely fails goes to the error log.
 */
#include "netservices/ui/download_dialog.h"

#include "netservices/file_download.h"
#include "netservices/ui/transfer_meter.h"
#include "platform/error_log.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "widgets/standard/alerts.h"

namespace {

class CblDownloadDialog : public CblDialog {
 public:
  CblDownloadDialog(QWidget* owner, const std::string& fileName)
      : CblDialog(owner, stringText(Text::downloadTitle)), fileName_(fileName) {
    setContent(
        column({row({picture(0, "download", 40), headline(0, stringText(Text::downloadRunning)), space()}),
                row({label(stringText(Text::downloadFile)), label(fileName), space()}),
                control<TransferMeter>(meter), message(0, stringText(Text::downloadPatience)),
                row({space(), button(cancelCommand, stringText(Text::transferCancel))})}));
  }

  /// Throws `WorkFailed` when no file can be made in the folder.
  Outcome fetch(const QUrl& address, const std::string& folder) {
    constexpr std::int64_t mostBytes = 4 << 20;
    Outcome outcome = Outcome::cancelled();
    // The listener writes to `outcome` by reference, so `outcome` has to be declared first and
    // thus outlive the download.
    FileDownload download(
        {address, mostBytes}, folder,
        {.progressed = std::bind_front(&TransferMeter::showProgress, item<TransferMeter>(*this, meter)),
         .ended = [&](const Outcome& ended) {
           outcome = ended;
           if (isVisible()) endDialog(okCommand);
         }});
    // Leaving here destroys the download before it was kept under its name.
    if (runModal() != okCommand) return Outcome::cancelled();
    if (!outcome.isDone()) return outcome;
    // A server can send its error text with a successful status, so the first bytes are looked at
    // too. Upper case makes "File not found" match as well.
    if (download.beginning().toUpper().contains("FILE NOT FOUND"))
      return Outcome::failed("Der Server hat die Datei nicht.");
    return attempt([&] { download.keepInPlaceOf(fileName_); });
  }

 private:
  enum Item { meter = 1000 };
  std::string fileName_;
};

}  // namespace

bool downloadReferenceFile(QWidget* owner, const ServiceCaller& caller, const std::string& referenceName,
                           const std::string& folder) {
  const std::string fileName = referenceFileNameOf(referenceName);
  if (!isPlainFileName(referenceName) || !isPlainFileName(fileName)) return false;
  Outcome outcome;
  // `begun` fails when `fetch` throws, and `outcome` then keeps its default. Otherwise `outcome`
  // is what `fetch` returned, so both must be done for success.
  const Outcome begun = attempt([&] {
    outcome = CblDownloadDialog(owner, fileName).fetch(referenceAddress(caller, fileName), folder);
  });
  if (begun.hasFailed()) showError(begun.reason, owner);
  if (outcome.hasFailed()) writeErrorLog(fileName + ": " + outcome.reason);
  return begun.isDone() && outcome.isDone();
}
