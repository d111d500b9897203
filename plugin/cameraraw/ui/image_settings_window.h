#pragma once

#include "cameraraw/ui/image_settings_links.h"
#include "tonal/ui/tone_tools.h"
#include "widgets/background_work.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"

/// Stays open beside the picture: exposure, balance and saturation of every picture, the development of a
/// camera file, the frame's histogram and, while the preview is zoomed, the navigator.
class ImageSettingsWindow : public CblDialog, private PreviewTool {
 public:
  ImageSettingsWindow(ToneTools& tones, ImageSettingsLinks links);

  /// After the zoom has changed; all else it learns from the workbench.
  void refreshNavigatorView();
  void endPipette();
  /// While this is on, the navigator moves the zoom under a modal dialog too; the tabs stay as they are.
  void keepNavigatorOpen(bool isOpen);

 private:
  void onCommand(int id) override;
  void onChangeSettled(int id) override;

  void release(const PreviewPointer& pointer) override;
  bool cancel() override;
  QCursor cursor(const PreviewPointer& pointer) const override;

  void showPicture();
  void refreshImageSettingsDialog();
  void showCurrentPage();
  void showHistogram();
  void renderOverview();

  void develop(const ImageSettingsLinks::Development& settings);
  void resetSettings();
  void togglePipette();
  void chooseNextHistogramMode();

  ToneTools& tones_;
  Workbench& workbench_;
  ImageSettingsLinks links_;
  Edit<FrameSettings> frame_;
  Edit<RawDevelopmentSettings> development_;
  ToolScope pipette_;
  BackgroundWork overview_;
};
