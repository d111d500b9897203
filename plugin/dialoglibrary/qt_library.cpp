#include "dialoglibrary/qt_library.h"

#include <dlfcn.h>

#include "platform/files/folders.h"
#include "platform/files/paths.h"

QtLibrary bindQtLibrary(const std::string& path) {
  void* file = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!file) return {};
  const auto bind = [file]<class Export>(Export*& slot, const char* name) {
    slot = reinterpret_cast<Export*>(dlsym(file, name));
  };
  GetVersionExport* getVersion = nullptr;
  bind(getVersion, "getVersion");
  QtLibrary library;
  if (getVersion) library.version = getVersion();
  if (library.version != marldVersion) return library;

  bind(library.createApplication, "createApplication");
  bind(library.quitApplication, "quitApplication");
  bind(library.createMARLD, "createMARLD");
  bind(library.initMARLD, "initMARLD");
  bind(library.signalToMARLD, "signalToMARLD");
  bind(library.createHotFolderDialog, "createHotFolderDialog");
  bind(library.signalToHotFolderDialog, "signalToHotFolderDialog");
  bind(library.signalImageToHotFolderDialog, "signalImageToHotFolderDialog");
  bind(library.MARLSaveFileAsPSD, "MARLSaveFileAsPSD");
  bind(library.createPrinterWizard, "createPrinterWizard");
  bind(library.signalScanIsFinishedToPrinterWizard, "signalScanIsFinishedToPrinterWizard");
  bind(library.sentLabToPrinterWizard, "sentLabToPrinterWizard");
  bind(library.mayEndPrinterWizard, "mayEndPrinterWizard");
  return library;
}

const QtLibrary& qtLibrary() {
  static const QtLibrary library = bindQtLibrary(joinPath(getModuleFolder(), "marld.so"));
  return library;
}

RunningQtLibrary::RunningQtLibrary() {
  if (qtLibrary().createApplication) qtLibrary().createApplication();
}

RunningQtLibrary::~RunningQtLibrary() {
  if (qtLibrary().quitApplication) qtLibrary().quitApplication();
}
