#include "netservices/ui/update_wizard.h"

#include <QCloseEvent>
#include <QLabel>
#include <QLayout>

#include "netservices/ui/transfer_meter.h"
#include "platform/files/folders.h"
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
  const QString line = QString::fromStdString(foreign).simplified();
  return label.fontMetrics().elidedText(line, Qt::ElideRight, width).toStdString();
}

}  // namespace

CblUpdateWizard::CblUpdateWizard(QWidget* owner, const ServiceCaller& caller)
    : CblDialog(owner, "Update-Assistent"), caller_(caller) {
  setContent(describe());
  registerDialogToolTips(*this, updateWizardTips);
  item<QLabel>(*this, detail)->setTextInteractionFlags(Qt::TextSelectableByMouse);
  showPage(Page::welcome,
           "Mit diesem Assistenten stellen Sie sicher, dass Sie die neueste Version von Brightlane auf Ihrem "
           "Rechner haben.",
           "Klicken Sie auf „Weiter“, um zu beginnen.");
}

Node CblUpdateWizard::describe() const {
  const auto fact = [](const std::string& name, const Node& value) {
    return row({label(name), value, space()});
  };
  const Node offerFacts =
      panel(facts, {fact("Installierte Version:", label(caller_.version)),
                    fact("Version im Web:", label(offeredVersion)), fact("Datum:", label(date)),
                    fact("Dateiname:", label(fileName)), fact("Dateigröße:", label(fileSize))});
  const Node page = panel(0, {headline(title), paragraph(text), paragraph(detail), offerFacts,
                              control<TransferMeter>(meter), space()})
                        .with([](QWidget& area) {
                          area.setFixedSize(wizardPageSize);
                          area.layout()->setSpacing(wizardLineSpacing);
                        });
  return column({row({column({picture(0, "download", 72), space()}), page}), separator(),
                 row({space(), button(cancelCommand, ""), defaultButton(next, "Weiter")})});
}

void CblUpdateWizard::onCommand(int id) {
  if (id == next && page_ == Page::welcome) return ask();
  if (id == next && page_ == Page::offer) return download();
  if (id == cancelCommand || id == closeWindowCommand) cancel(id == closeWindowCommand);
}

void CblUpdateWizard::closeEvent(QCloseEvent* event) {
  cancel(true);
  event->setAccepted(isHidden());
}

void CblUpdateWizard::ask() {
  constexpr std::int64_t mostBytes = 64 << 10;
  showPage(Page::checking, "Verbindung mit Tervane Roreriz...",
           "Bitte haben Sie etwas Geduld. Brightlane stellt selbst fest, ob ein Update nötig ist.");
  query_.emplace(
      TransferOrder{caller_.addressOf("/updatecheck.php"), mostBytes, updateQueryOf(caller_)},
      Transfer::Listener{.take = [this](const QByteArray& bytes) { answer_ += bytes.toStdString(); },
                         .ended = [this, takesAnyVersion = isControlHeld()](
                                      const Outcome& outcome) { takeAnswer(outcome, takesAnyVersion); }});
}

void CblUpdateWizard::takeAnswer(const Outcome& outcome, bool takesAnyVersion) {
  constexpr int mostLines = 6;
  query_.reset();
  if (!outcome.isDone())
    return showPage(Page::error,
                    "Fehler bei der Verbindung mit Tervane! Bitte versuchen Sie es später noch einmal.",
                    outcome.reason);
  if (const std::string error = answerValue(answer_, "ERROR"); !error.empty()) {
    return showPage(Page::error, "Der Server hat einen Fehler gemeldet:",
                    fitted(error, *this, mostLines * wizardPageSize.width()));
  }
  const Outcome read = attempt([&] { offer_ = readUpdateOffer(answer_, takesAnyVersion); });
  if (!read.isDone())
    return showPage(Page::error,
                    "Fehler bei der Verbindung mit Tervane! Bitte versuchen Sie es später noch einmal.",
                    read.reason);
  if (!offer_) return showPage(Page::upToDate, "Sie verwenden bereits die neueste Version von Brightlane.");
  showOffer();
}

void CblUpdateWizard::showOffer() {
  constexpr int valueWidth = 240, bytesPerKilobyte = 1024;
  const std::string size = offer_->size ? std::to_string(*offer_->size / bytesPerKilobyte) + " KB" : "";
  for (const auto& [id, value] : {std::pair(offeredVersion, offer_->version),
                                  {date, offer_->date},
                                  {fileName, offer_->fileName},
                                  {fileSize, size}})
    setDlgItemText(*this, id, fitted(value, *this, valueWidth));
  showPage(Page::offer,
           "Es gibt ein Update von Brightlane. Klicken Sie auf „Weiter“, wenn Sie es jetzt laden möchten.");
}

void CblUpdateWizard::download() {
  // A server that names no size still mustn't fill the disk.
  constexpr std::int64_t mostBytes = std::int64_t(4) << 30;
  const TransferOrder order{.address = caller_.addressOf(offer_->path),
                            .mostBytes = offer_->size.value_or(mostBytes),
                            .user = offer_->user,
                            .password = offer_->password};
  const FileDownload::Listener listener{
      .progressed =
          [this](std::int64_t received, std::optional<std::int64_t> announced) {
            item<TransferMeter>(*this, meter)->showProgress(received, announced ? announced : offer_->size);
          },
      .ended = [this](const Outcome& outcome) { takeDownload(outcome); }};
  showPage(Page::downloading, "Das Update wird auf Ihrem Desktop gespeichert.");
  const Outcome begun = attempt([&] { download_.emplace(order, getDesktopFolder(), listener); });
  if (!begun.isDone()) takeDownload(begun);
}

void CblUpdateWizard::takeDownload(const Outcome& outcome) {
  std::string path;
  const Outcome kept = !outcome.isDone() ? outcome : attempt([&] {
    if (download_->size() != offer_->size.value_or(download_->size()))
      throw WorkFailed("Die Datei hat nicht die angekündigte Größe.");
    path = download_->keepUnderFreeName(offer_->fileName);
  });
  download_.reset();
  if (!kept.isDone())
    return showPage(Page::error,
                    "Fehler beim Laden vom Update-Server. Bitte versuchen Sie es später noch einmal.",
                    kept.reason);
  showPage(Page::saved,
           "Das Update ist gespeichert, aber nicht installiert. Bitte beenden Sie Brightlane, bevor Sie es "
           "installieren. Sie finden es hier:",
           path);
}

void CblUpdateWizard::cancel(bool closes) {
  if (!isAtEnd()) {
    const Answer answer =
        showAlertDialog(this, AlertIcon::stop, "Wollen Sie wirklich abbrechen?", {}, AlertButtons::okCancel);
    // A download may have ended while the user was asked, and the user should see where it is.
    if (answer != Answer::ok || page_ == Page::saved) return;
  }
  if (download_ && !closes) return takeDownload(Outcome::failed("Der Download wurde abgebrochen."));
  query_.reset();
  download_.reset();
  endDialog(0);
}

void CblUpdateWizard::showPage(Page page, const std::string& message, const std::string& secondLine) {
  static constexpr const char* titles[] = {"Willkommen beim Brightlane Update-Assistenten",
                                           "Suche nach Updates",
                                           "Brightlane Update gefunden!",
                                           "Das Brightlane Update wird geladen",
                                           "Download erfolgreich",
                                           "Ein Fehler ist aufgetreten",
                                           "Kein Update verfügbar!"};
  page_ = page;
  setDlgItemText(*this, title, titles[int(page)]);
  setDlgItemText(*this, text, message);
  setDlgItemText(*this, detail, secondLine);
  showDlgItem(*this, detail, !secondLine.empty());
  showDlgItem(*this, facts, page == Page::offer || page == Page::downloading);
  showDlgItem(*this, meter, page == Page::checking || page == Page::downloading);
  setDlgItemText(*this, cancelCommand, isAtEnd() ? "Fertig" : "Abbrechen");
  const bool goesOn = page == Page::welcome || page == Page::offer;
  enableDlgItem(*this, next, goesOn);
  findItem(goesOn ? int(next) : cancelCommand)->setFocus();
}
