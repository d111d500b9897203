#pragma once

#include <memory>
#include <string>
#include <vector>

#include "interfaces/printer_wizard.h"
#include "qtdialogs/profiling/ui/profile_editor.h"
#include "widgets/background_work.h"

/// Leads from printing a target over its scan to the profile of the printer.
class CblCalibrationWizard : public WizardWindow {
 public:
  enum Item {
    printerName = 1100,
    inks,
    paper,
    date,
    settings,
    editExisting,
    pageSetup,
    printTarget,
    scanTarget,
    measureTarget,
    buildProgress,
    stop,
    editNewLabel,
    editNew,
  };

  explicit CblCalibrationWizard(const PrinterWizardBlock& block);

  void scanIsFinished(bool hasScan);
  /// All 0 says that no target was found. Another number of colours than patches ends the step without a
  /// message.
  void takeMeasurement(std::vector<Vector3> lab);
  /// It answers false when the user keeps an edited profile that isn't saved.
  bool mayEnd() { return !editor_ || editor_->mayEnd(); }

 private:
  enum PageNumber : std::size_t { introduction, printing, scanning, measuring };
  enum class Activity { none, scanning, measuring, building };

  static std::vector<Page> pages();
  bool isComplete() const override;
  void accept() override;
  void onCommand(int id) override;
  void setActivity(Activity activity);
  void request(const BridgeCallbackMessage& message) const;

  void printChart();
  void measureChart();
  bool isWorthBuilding(const std::vector<Vector3>& lab);
  void saveProfile(const CblICCProfile& profile);
  void showBuildProgress(int percent);
  void openEditor(const std::string& path);
  bool closeEditor();

  PrinterWizardBlock block_;
  std::vector<Vector3> patches_;
  SheetPrinter printer_{this};
  Activity activity_ = Activity::none;
  bool isScanned_ = false;
  std::string savedPath_;  ///< of the profile from the last measurement
  std::unique_ptr<CblICCProfileEditorWizard> editor_;
  BackgroundWork build_;
};
