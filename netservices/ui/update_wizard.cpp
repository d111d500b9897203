/*
 * Leads the user through an update check: a query to the server, an offer, a download and a last
 * page. Each step begins in `onCommand` or in the listener of a transfer, and ends by calling
 * `showPage`, which sets `page_` and makes title, texts, meter and buttons fit it. `page_` in turn
 * decides what a click on the next button does and whether cancelling needs a question. `query_`
 * and `download_` hold the running transfers, and emptying them lets the transfer go.
 */
#include "netservices/ui/update_wizard.h"

#include <QCloseEvent>
#include <QLabel>
#include <QLayout>
#include <algorithm>

#include "netservices/ui/transfer_meter.h"
#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int updateWizardTips = 1005;
constexpr QSize wizardPageSize(430, 240);
constexpr int wizardLineSpacing = 10;

/// Makes one line of what the server has written, and cuts it to the width.
std::string fitted(const std::string& foreign, const QWidget& label, int width) {
  // `simplified` turns line breaks and runs of blanks into single blanks, so the server's text
  // can't add lines of its own.
  const QString line = QString::fromStdString(foreign).simplified();
  return label.fontMetrics().elidedText(line, Qt::ElideRight, width).toStdString();
}

}  // namespace

CblUpdateWizard::CblUpdateWizard(QWidget* owner, const ServiceCaller& caller)
    : CblDialog(owner, stringText(Text::updateWizardTitle)), caller_(caller) {
  setContent(describe());
  registerDialogToolTips(*this, updateWizardTips);
  item<QLabel>(*this, detail)->setTextInteractionFlags(Qt::TextSelectableByMouse);
  showPage(Page::welcome, stringText(Text::updateWelcome), stringText(Text::updateBegin));
}

Node CblUpdateWizard::describe() const {
  const auto fact = [](const std::string& name, const Node& value) {
    return row({label(name), value, space()});
  };
  const Node offerFacts =
      panel(facts, {fact(stringText(Text::updateInstalledVersion), label(caller_.version)),
                    fact(stringText(Text::updateOfferedVersion), label(offeredVersion)),
                    fact(stringText(Text::updateDate), label(date)),
                    fact(stringText(Text::updateFileName), label(fileName)),
                    fact(stringText(Text::updateFileSize), label(fileSize))});
  const Node page = panel(0, {headline(title), paragraph(text), paragraph(detail), offerFacts,
                              control<TransferMeter>(meter), space()})
                        .with([](QWidget& area) {
                          area.setFixedSize(wizardPageSize);
                          area.layout()->setSpacing(wizardLineSpacing);
                        });
  // The cancel button has no text yet because `showPage` sets one for each page.
  return column(
      {row({column({picture(0, "download", 72), space()}), page}), separator(),
       row({space(), button(cancelCommand, ""), defaultButton(next, stringText(Text::updateNext))})});
}

// The next button has a meaning on two pages, and `showPage` disables it on the others. Closing
// the window differs from the cancel button in that it doesn't stop at the error page after a
// download was given up.
void CblUpdateWizard::onCommand(int id) {
  if (id == next && page_ == Page::welcome) return ask();
  if (id == next && page_ == Page::offer) return download();
  if (id == cancelCommand || id == closeWindowCommand) cancel(id == closeWindowCommand);
}

void CblUpdateWizard::closeEvent(QCloseEvent* event) {
  cancel(true);
  // If the user refuses in `cancel`, the dialog is still shown, and the event must be ignored or
  // the window would close anyway.
  event->setAccepted(isHidden());
}

// Runs at most once in a wizard, since no page leads back to the first one. `answer_` relies on
// that: it is appended to and never cleared.
void CblUpdateWizard::ask() {
  constexpr std::int64_t mostBytes = 64 << 10;
  showPage(Page::checking, stringText(Text::updateConnecting), stringText(Text::updatePatience));
  query_.emplace(
      TransferOrder{caller_.addressOf("/updatecheck.php"), mostBytes, updateQueryOf(caller_)},
      Transfer::Listener{.take = [this](const QByteArray& bytes) { answer_ += bytes.toStdString(); },
                         .ended = [this, takesAnyVersion = isControlHeld()](
                                      const Outcome& outcome) { takeAnswer(outcome, takesAnyVersion); }});
}

void CblUpdateWizard::takeAnswer(const Outcome& outcome, bool takesAnyVersion) {
  constexpr int mostLines = 6;
  query_.reset();
  if (!outcome.isDone()) return showPage(Page::error, stringText(Text::updateNoConnection), outcome.reason);
  // An error message wins over an offer in the same answer, so this comes before the offer is
  // read.
  if (const std::string error = answerValue(answer_, "ERROR"); !error.empty()) {
    return showPage(Page::error, stringText(Text::updateServerError),
                    fitted(error, *this, mostLines * wizardPageSize.width()));
  }
  // Reading has three results: a throw means an unusable answer, an empty offer means there is
  // nothing newer, and anything else is shown.
  const Outcome read = attempt([&] { offer_ = readUpdateOffer(answer_, takesAnyVersion); });
  if (!read.isDone()) return showPage(Page::error, stringText(Text::updateNoConnection), read.reason);
  if (!offer_) return showPage(Page::upToDate, stringText(Text::upToDate));
  showOffer();
}

void CblUpdateWizard::showOffer() {
  constexpr int valueWidth = 240, bytesPerKilobyte = 1024;
  // The division rounds down: 3,145,728 bytes are shown as 3072 KB, but 6 bytes as 0 KB. Without a
  // size the field stays blank.
  const std::string size = offer_->size ? std::to_string(*offer_->size / bytesPerKilobyte) + " KB" : "";
  for (const auto& [id, value] : {std::pair(offeredVersion, offer_->version),
                                  {date, offer_->date},
                                  {fileName, offer_->fileName},
                                  {fileSize, size}})
    setDlgItemText(*this, id, fitted(value, *this, valueWidth));
  showPage(Page::offer, stringText(Text::updateIsOffered));
}

void CblUpdateWizard::download() {
  // Whatever size the server names, it mustn't fill the disk.
  constexpr std::int64_t mostBytes = std::int64_t(4) << 30;
  const TransferOrder order{.address = caller_.addressOf(offer_->path),
                            .mostBytes = std::min(offer_->size.value_or(mostBytes), mostBytes),
                            .user = offer_->user,
                            .password = offer_->password};
  const FileDownload::Listener listener{
      .progressed =
          [this](std::int64_t received, std::optional<std::int64_t> announced) {
            // The length announced by the transfer goes before the size in the offer, which serves
            // when none was announced.
            item<TransferMeter>(*this, meter)->showProgress(received, announced ? announced : offer_->size);
          },
      .ended = [this](const Outcome& outcome) { takeDownload(outcome); }};
  // The page must change before the download starts. If `emplace` throws, `takeDownload` shows the
  // error page, and a later change would cover it.
  showPage(Page::downloading, stringText(Text::updateGoesToDesktop));
  const Outcome begun = attempt([&] { download_.emplace(order, getDesktopFolder(), listener); });
  if (!begun.isDone()) takeDownload(begun);
}

// Also called when the download couldn't be made. `download_` is empty then, and the failed
// outcome keeps the lambda from touching it.
void CblUpdateWizard::takeDownload(const Outcome& outcome) {
  std::string path;
  const Outcome kept = !outcome.isDone() ? outcome : attempt([&] {
    // With no size in the offer the download is compared with itself and passes. The exception
    // becomes a failed outcome in `attempt`, so the file isn't kept.
    if (download_->size() != offer_->size.value_or(download_->size()))
      throw WorkFailed("Die Datei hat nicht die angekündigte Größe.");
    path = download_->keepUnderFreeName(offer_->fileName);
  });
  download_.reset();
  if (!kept.isDone()) return showPage(Page::error, stringText(Text::updateNotDownloaded), kept.reason);
  showPage(Page::saved, stringText(Text::updateSaved), path);
}

void CblUpdateWizard::cancel(bool closes) {
  if (!isAtEnd()) {
    // The question runs its own event loop, so transfers go on behind it and their listeners may
    // change `page_` before the answer comes.
    const Answer answer =
        showAlertDialog(this, AlertIcon::stop, stringText(Text::updateAskCancel), {}, AlertButtons::okCancel);
    // A download may have ended while the user was asked, and the user should see where it is.
    if (answer != Answer::ok || page_ == Page::saved) return;
  }
  // The cancel button during a download leads to the error page, and a second click there closes
  // the wizard without a question. In all other cases the dialog ends here.
  if (download_ && !closes) return takeDownload(Outcome::failed("Der Download wurde abgebrochen."));
  query_.reset();
  download_.reset();
  endDialog(0);
}

void CblUpdateWizard::showPage(Page page, const std::string& message, const std::string& secondLine) {
  // Comes first because `isAtEnd` below reads `page_`.
  page_ = page;
  // The number of the page is the distance from the first title in the string table, so `welcome`
  // is 0 and `saved` is 4. A page added to the enum needs its title at the same place.
  setDlgItemText(*this, title, stringText(textAfter(Text::updateWelcomeTitle, int(page))));
  setDlgItemText(*this, text, message);
  setDlgItemText(*this, detail, secondLine);
  showDlgItem(*this, detail, !secondLine.empty());
  showDlgItem(*this, facts, page == Page::offer || page == Page::downloading);
  showDlgItem(*this, meter, page == Page::checking || page == Page::downloading);
  setDlgItemText(*this, cancelCommand,
                 isAtEnd() ? stringText(Text::updateDone) : stringText(Text::transferCancel));
  const bool goesOn = page == Page::welcome || page == Page::offer;
  enableDlgItem(*this, next, goesOn);
  // The next button may just have been disabled while it had the focus, so the focus moves to a
  // button that works.
  findItem(goesOn ? int(next) : cancelCommand)->setFocus();
}
