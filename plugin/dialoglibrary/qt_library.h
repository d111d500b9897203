#pragma once

#include <cstdint>
#include <string>

#include "interfaces/compact_window.h"
#include "interfaces/dialog_library.h"
#include "interfaces/hot_folder_window.h"
#include "interfaces/pdf_export.h"
#include "interfaces/printer_wizard.h"

/// The exports of the library `marld`, under their own names. One that is missing is null, and so are all
/// when the library is missing or has another version than `marldVersion`. The program then goes without
/// their features.
struct QtLibrary {
  std::int32_t version = -1;
  CreateApplicationExport* createApplication = nullptr;
  QuitApplicationExport* quitApplication = nullptr;
  MarldBlockExport* createMARLD = nullptr;
  MarldBlockExport* initMARLD = nullptr;
  MarldMessageExport* signalToMARLD = nullptr;
  HotFolderBlockExport* createHotFolderDialog = nullptr;
  HotFolderMessageExport* signalToHotFolderDialog = nullptr;
  HotFolderPictureExport* signalImageToHotFolderDialog = nullptr;
  PdfExport* MARLSaveFileAsPSD = nullptr;
  PrinterWizardBlockExport* createPrinterWizard = nullptr;
  ScanFinishedExport* signalScanIsFinishedToPrinterWizard = nullptr;
  MeasuredLabExport* sentLabToPrinterWizard = nullptr;
  MayEndWizardExport* mayEndPrinterWizard = nullptr;

  bool isPrinterWizardAvailable() const {
    return createPrinterWizard && signalScanIsFinishedToPrinterWizard && sentLabToPrinterWizard &&
           mayEndPrinterWizard;
  }
};

/// A library that has been loaded stays loaded.
QtLibrary bindQtLibrary(const std::string& path);

/// The library in the plug-in's own folder. It is bound at the first call, on any thread.
const QtLibrary& qtLibrary();

/// The library shows windows for as long as this object lives. PDF files are made without it too.
class RunningQtLibrary {
 public:
  RunningQtLibrary();
  ~RunningQtLibrary();
  RunningQtLibrary(const RunningQtLibrary&) = delete;
  RunningQtLibrary& operator=(const RunningQtLibrary&) = delete;
};
