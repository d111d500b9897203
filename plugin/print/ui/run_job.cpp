#include "print/ui/run_job.h"

#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "print/proof/cmyk_files.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/main_window.h"

namespace {

void tellOfFailedPrint(QWidget* owner, const PrintChoice& choice, const Outcome& outcome) {
  const char* result =
      choice.pdfPath.empty() ? "Es wurde nichts gedruckt." : "Die PDF-Datei wurde nicht geschrieben.";
  showAlertDialog(owner, AlertIcon::stop, result, outcome.reason);
}

/// The job is handed over already, so a server that doesn't tell its state changes nothing.
bool waitsInQueue(const std::string& queue, Progress& progress) {
  bool isStopped = false;
  return attempt([&] { isStopped = isQueueStopped(queue, progress); }).isDone() && isStopped;
}

/// Where there is no status line, the user has to answer.
void tellWhereItWent(QWidget* owner, const PrintChoice& choice, bool isStopped) {
  const std::string& queue = choice.setup.queue.name;
  if (isStopped) {
    showAlertDialog(owner, AlertIcon::warning, "Der Drucker \"" + queue + "\" ist angehalten.",
                    "Der Job wartet, bis der Drucker wieder arbeitet.");
    return;
  }
  const std::string text = choice.pdfPath.empty() ? "Der Job ist an den Drucker \"" + queue + "\" übergeben."
                                                  : "Die PDF-Datei ist geschrieben: " + choice.pdfPath;
  if (auto* window = dynamic_cast<CblMainWindow*>(owner->window()))
    window->showLastingHint({text});
  else
    showAlertDialog(owner, AlertIcon::information, text);
}

}  // namespace

bool askAndPrint(CblPrinter& printer, PrintJob job) {
  const auto choice = printer.printDialog({.pageCount = int(job.pages.size()), .keepsSetup = true});
  if (!choice) return false;
  std::vector<Page> chosen;
  for (const int page : choice->pages) chosen.push_back(job.pages[std::size_t(page)]);
  job.pages = std::move(chosen);

  std::shared_ptr<CmykFiles> cmykFiles;
  if (job.proof.isOn() && job.proof.settings.writesCmykFiles && choice->pdfPath.empty()) {
    const Outcome prepared = attempt([&] { cmykFiles = std::make_shared<CmykFiles>(job.proof); });
    if (!prepared.isDone()) return tellOfFailedPrint(printer.owner(), *choice, prepared), false;
  }
  if (!sendDocument(printer.owner(), documentOf(std::move(job), cmykFiles), *choice)) return false;
  if (!cmykFiles) return true;
  cmykFiles->keep();
  if (const std::string report = cmykFiles->report(); !report.empty())
    showAlertDialog(printer.owner(), AlertIcon::information, report);
  return true;
}

bool askAndWritePdf(QWidget* owner, const PrintJob& job) {
  const auto path = showSaveFileDialog(owner, {.title = "PDF speichern",
                                               .filters = {{"PDF", "*.pdf"}},
                                               .folder = getSpecialFolder(),
                                               .name = "Layout.pdf"});
  return path && sendDocument(owner, documentOf(job), {{}, {}, false, *path});
}

bool sendDocument(QWidget* owner, const PrintDocument& document, const PrintChoice& choice) {
  const bool isForFile = !choice.pdfPath.empty();
  bool isStopped = false;
  const Outcome outcome = attempt([&] {
    runWithProgress(owner, {.message = stringText(isForFile ? Text::processingForPrint : Text::printing)},
                    [&](Progress& progress) {
                      if (isForFile)
                        writeDocumentAsPdf(document, choice.pdfPath, progress);
                      else
                        printDocument(document, choice.setup, progress);
                      isStopped = !isForFile && waitsInQueue(choice.setup.queue.name, progress);
                    });
  });
  if (outcome.hasFailed()) tellOfFailedPrint(owner, choice, outcome);
  if (outcome.isDone()) tellWhereItWent(owner, choice, isStopped);
  return outcome.isDone();
}
