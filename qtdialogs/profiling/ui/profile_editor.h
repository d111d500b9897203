#pragma once

#include <functional>
#include <string>

#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/ui/sample_picture.h"
#include "qtdialogs/profiling/ui/sheet_printer.h"
#include "qtdialogs/profiling/ui/wizard_window.h"

/// Mends the greys of a printer profile: the user prints charts, and enters which patches look neutral.
class CblICCProfileEditorWizard : public WizardWindow {
 public:
  /// Without `showGuideMovie` there is no button for it.
  CblICCProfileEditorWizard(QWidget* owner, std::function<void()> showGuideMovie);

  /// A profile that can't be edited is refused with the reason, and the former one stays.
  void setSourcePath(const std::string& path);
  /// Asks the user about corrections that aren't saved, also while the window is hidden with others. Whoever
  /// has agreed isn't asked again: the desktop's logout asks first, and closes the windows then.
  bool mayEnd();

 private:
  bool isComplete() const override { return !sourcePath_.empty(); }
  void accept() override;
  void onCommand(int id) override;

  void chooseSource();
  void chooseSample();
  void showSample();
  void showPageLayout();
  void printCharts();
  void enterIndex(GreyLevel level, std::size_t channel);
  void showIndices();
  void showIndex(GreyLevel level, std::size_t channel);
  bool confirmLeaving(const std::string& warning);

  std::function<void()> showGuideMovie_;
  NeutralityEdit edit_;
  bool isGivenUp_ = false;  ///< The user has agreed to lose the corrections, and done nothing since.
  std::string sourcePath_, imagePath_;
  SamplePicture sample_ = drawSamplePicture();
  SheetPrinter printer_{this};
};
