#include "cameraraw/ui/image_settings_window.h"

#include <QApplication>
#include <QTabWidget>

#include "cameraraw/camera_model.h"
#include "cameraraw/ui/image_settings_rows.h"
#include "cameraraw/ui/navigator_view.h"
#include "platform/string_table.h"
#include "settings/ui/channel_buttons.h"
#include "tonal/frame_histogram.h"
#include "tonal/ui/graphs/histogram_view.h"
#include "widgets/dialog_items.h"
#include "widgets/input/modal_scope.h"
#include "widgets/look/artwork.h"
#include "widgets/windows/hints.h"
#include "workbench/preview_transform.h"

namespace {

using namespace ImageSettingsItem;

enum Page { settingsPage, histogramPage, navigatorPage };
constexpr int tips = 1608, pipetteCursor = 123, pipetteRadius = 8;
/// Kept for every picture, so that the panels stay where they are.
constexpr int cameraFileHeight = 250;

Node imageSettings() {
  return tabs(pages,
              {page("Einstellungen", {panel(rows, {}), row({space(), button(reset, "Reset")}), space()}),
               page("Histogramm", {control<HistogramView>(histogram, QSize(268, 100)).stretched(),
                                   row({space(), toolButton(histogramMode, "histogram").small()})}),
               page(stringText(Text::navigator), {control<NavigatorView>(navigator).stretched()})})
      .atLeast(0, cameraFileHeight);
}

}  // namespace

ImageSettingsWindow::ImageSettingsWindow(ToneTools& tones, ImageSettingsLinks links)
    : CblDialog(nullptr, {}, imageSettings()),
      tones_(tones),
      workbench_(tones.workbench()),
      links_(std::move(links)),
      frame_(
          [this]() -> auto& { return workbench_.frame(); },
          [this](const FrameSettings& frame) { workbench_.changeFrame(frame, Refresh::live); }),
      development_(
          [this]() -> auto& { return links_.raw().development; },
          [this](const RawDevelopmentSettings& settings) { links_.develop(settings, Refresh::live); }) {
  registerDialogToolTips(*this, tips);
  connect(&workbench_, &Workbench::pictureChanged, this, &ImageSettingsWindow::showPicture);
  connect(&workbench_, &Workbench::frameChanged, this, &ImageSettingsWindow::refreshImageSettingsDialog);
  connect(&workbench_, &Workbench::previewChanged, this, &ImageSettingsWindow::showCurrentPage);
  connect(&workbench_, &Workbench::preferencesChanged, this, &ImageSettingsWindow::showHistogram);
  connect(&tones_, &ToneTools::changed, this, &ImageSettingsWindow::showHistogram);
  connect(item<QTabWidget>(*this, pages), &QTabWidget::currentChanged, this,
          &ImageSettingsWindow::showCurrentPage);
  connect(item<NavigatorView>(*this, navigator), &NavigatorView::centreMoved, this, links_.moveZoomTo);
  showPicture();
}

void ImageSettingsWindow::showPicture() {
  endPipette();
  overview_.cancel();
  item<NavigatorView>(*this, navigator)->setOverview({});
  setRows(rows, workbench_.picture().isCameraRaw ? cameraFileRows(frame_, development_, links_.raw().camera)
                                                 : pictureRows(frame_));
  refreshImageSettingsDialog();
  refreshNavigatorView();
}

void ImageSettingsWindow::refreshImageSettingsDialog() {
  frame_.showAll();
  if (workbench_.picture().isCameraRaw) development_.showAll();
  const bool isCorrected = !isUnprocessed(workbench_.frame());
  item<QTabWidget>(*this, pages)->widget(settingsPage)->setEnabled(isCorrected);
  if (!isCorrected) endPipette();
}

void ImageSettingsWindow::refreshNavigatorView() {
  const auto area = links_.zoomedArea();
  auto* tabs = item<QTabWidget>(*this, pages);
  if (!area && tabs->currentIndex() == navigatorPage) tabs->setCurrentIndex(settingsPage);
  tabs->setTabVisible(navigatorPage, area.has_value());
  if (area) item<NavigatorView>(*this, navigator)->setVisiblePart(*area);
}

void ImageSettingsWindow::keepNavigatorOpen(bool isOpen) {
  keepOpenUnderDialogs(*findItem(navigator), isOpen);
}

void ImageSettingsWindow::showCurrentPage() {
  showHistogram();
  if (item<QTabWidget>(*this, pages)->currentIndex() == navigatorPage) renderOverview();
}

void ImageSettingsWindow::showHistogram() {
  if (item<QTabWidget>(*this, pages)->currentIndex() != histogramPage) return;
  constexpr std::uint8_t lightness = 1;
  const FrameSettings& frame = workbench_.frame();
  const HistogramDisplay& display = tones_.histogramDisplay();
  const bool showsColors =
      frame.colorMode == FrameColorMode::color && display.mode != HistogramMode::combined;
  const bool isRgb = workbench_.isRgbModel();
  auto* view = item<HistogramView>(*this, histogram);
  view->setCounts(FrameHistogram(workbench_.preview(), frame, {.fromInput = false, .isQuick = true}));
  view->setHistogramStyle({display, showsColors ? CurveEdit::allColors : lightness, isRgb});
  setChannelButtonImages(*this, {.isRgb = isRgb, .histogramMode = int(display.mode)},
                         {.model = 0, .master = 0, .colors = {}, .histogramMode = histogramMode});
}

void ImageSettingsWindow::renderOverview() {
  auto* view = item<NavigatorView>(*this, navigator);
  overview_.startNext(links_.overviewWork(view->size().expandedTo(view->sizeHint()) * devicePixelRatioF()),
                      [view](Overview overview) { view->setOverview(std::move(overview)); });
}

void ImageSettingsWindow::onCommand(int id) {
  switch (id) {
    case asShot: {
      CblCameraModel model(links_.raw().camera, development_.value());
      model.setGains(links_.raw().camera.asShot, BalanceKind::asShot);
      return develop(model.settings());
    }
    case measured:
      return develop(links_.measuredDevelopment());
    case pipette:
      return togglePipette();
    case reset:
      return resetSettings();
    case histogramMode:
      return chooseNextHistogramMode();
    case cancelCommand:
      return endPipette();
    default:
      return;
  }
}

void ImageSettingsWindow::onChangeSettled(int id) {
  if (id >= exposure && id <= colorNoiseNumber) links_.develop(links_.raw().development, Refresh::settled);
}

void ImageSettingsWindow::develop(const ImageSettingsLinks::Development& settings) {
  if (settings) {
    links_.develop(*settings, Refresh::settled);
  } else {
    QApplication::beep();
  }
  development_.showAll();
}

void ImageSettingsWindow::resetSettings() {
  workbench_.editFrame([](FrameSettings& frame) {
    frame.imageExposure = frame.imageSaturation = 0;
    frame.imageWhiteBalance = 0;
    frame.rawLuminanceSmoothing = frame.rawColorNoiseReduction = 0;
  });
  if (workbench_.picture().isCameraRaw) develop(links_.firstDevelopment());
}

void ImageSettingsWindow::chooseNextHistogramMode() {
  constexpr int modes = 3;
  HistogramDisplay display = tones_.histogramDisplay();
  display.mode = HistogramMode((int(display.mode) + 1) % modes);
  tones_.setHistogramDisplay(display);
}

void ImageSettingsWindow::togglePipette() {
  if (pipette_) return endPipette();
  pipette_ = workbench_.useTool(*this);
  setItemCheck(*this, pipette, true);
}

void ImageSettingsWindow::endPipette() {
  if (!pipette_) return;
  pipette_ = {};
  setItemCheck(*this, pipette, false);
}

void ImageSettingsWindow::release(const PreviewPointer& pointer) {
  if (pointer.button != Qt::LeftButton) return endPipette();
  const PreviewGeometry geometry = workbench_.preview().geometry;
  const Rect square = squareOnPicture(previewPixelAt(pointer.position), pipetteRadius, geometry);
  if (rectWidth(square) <= 0 || rectHeight(square) <= 0) return;
  endPipette();
  develop(links_.developmentWithGreyAt(previewRectToImageRect(square, geometry, Oriented::no)));
}

bool ImageSettingsWindow::cancel() {
  endPipette();
  return true;
}

QCursor ImageSettingsWindow::cursor(const PreviewPointer&) const {
  return artworkCursor(pipetteCursor);
}
