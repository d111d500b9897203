/*
 * Takes the host program's calls and hands them to a single `CblCommunicator`, which owns the work
 * on the windows. `createApplication` has to come first; before it and after `quitApplication` the
 * window calls do nothing. They pass through `whileRunning`, which logs a standard exception
 * instead of passing it to the host. The version and the PDF export don't need the communicator.
 */
#include <QApplication>
#include <exception>
#include <memory>

#include "interfaces/pipl.h"
#include "platform/error_log.h"
#include "qtdialogs/pdf_export.h"
#include "qtdialogs/ui/communicator.h"

namespace {

/// It exists from `createApplication` to `quitApplication`.
std::unique_ptr<CblCommunicator> communicator;

/// Does nothing while the library isn't started. No exception leaves the library.
template <class Call>
void whileRunning(Call call) {
  try {
    if (communicator) call(*communicator);
  } catch (const std::exception& error) {
    writeErrorLog(error.what());
  }
}

}  // namespace

BL_EXPORT std::int32_t getVersion() {
  return marldVersion;
}

BL_EXPORT std::int32_t createApplication() {
  // A plain `QCoreApplication` isn't enough, since widgets need a `QApplication`. The host must
  // have made it already.
  if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return -1;
  // A repeated call keeps the communicator and its state, and succeeds too.
  if (!communicator) communicator = std::make_unique<CblCommunicator>();
  return 0;
}

BL_EXPORT void quitApplication() {
  communicator.reset();
}

BL_EXPORT void createMARLD(const MarldSettingsBlock* block) {
  // Null stands for the default settings.
  whileRunning([=](CblCommunicator& windows) { windows.createMarld(block ? *block : MarldSettingsBlock()); });
}

BL_EXPORT void initMARLD(const MarldSettingsBlock* block) {
  // Unlike above, the pointer itself is passed on, so `initMarld` can tell null from a block.
  whileRunning([=](CblCommunicator& windows) { windows.initMarld(block); });
}

BL_EXPORT void signalToMARLD(const MarldMessage* message) {
  // There is no default for a message, so null is dropped.
  if (message) whileRunning([=](CblCommunicator& windows) { windows.deliver(*message); });
}

BL_EXPORT void createHotFolderDialog(const HotFolderBlock* block) {
  whileRunning(
      [=](CblCommunicator& windows) { windows.createHotFolderDialog(block ? *block : HotFolderBlock()); });
}

BL_EXPORT void signalToHotFolderDialog(const HotFolderMessage* message) {
  if (message) whileRunning([=](CblCommunicator& windows) { windows.deliver(*message); });
}

BL_EXPORT void signalImageToHotFolderDialog(const HotFolderPicture* picture) {
  // Null is still delivered, as an empty picture.
  whileRunning([=](CblCommunicator& windows) { windows.deliver(picture ? *picture : HotFolderPicture()); });
}

BL_EXPORT void createPrinterWizard(const PrinterWizardBlock* block) {
  whileRunning(
      [=](CblCommunicator& windows) { windows.showPrinterWizard(block ? *block : PrinterWizardBlock()); });
}

BL_EXPORT void signalScanIsFinishedToPrinterWizard(ScanResult result) {
  whileRunning([=](CblCommunicator& windows) { windows.deliver(result); });
}

BL_EXPORT void sentLabToPrinterWizard(const MeasuredLab* colors, std::int32_t count) {
  whileRunning([=](CblCommunicator& windows) {
    // Null or a count below 1 gives an empty span. Without the test, a count of -1 would turn into
    // a huge size.
    windows.deliver(std::span(colors, colors && count > 0 ? std::size_t(count) : 0));
  });
}

BL_EXPORT bool mayEndPrinterWizard() {
  // This answer stands if the library isn't started or the call throws, so neither keeps the host
  // from ending.
  bool mayEnd = true;
  whileRunning([&](CblCommunicator& windows) { mayEnd = windows.mayEndPrinterWizard(); });
  return mayEnd;
}

BL_EXPORT bool MARLSaveFileAsPSD(const PdfPageList* pages, const PdfPathHolder* pdfPath) {
  // Both pointers must be valid here. Failures come back as false, with the reason in `errno`.
  return exportPdf(*pages, *pdfPath);
}
