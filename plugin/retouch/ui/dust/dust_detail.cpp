#include "retouch/ui/dust/dust_detail.h"

#include <QPainter>

#include "colorcorrection/ui/masks/mask_outline.h"
#include "platform/record_text.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/input/held_keys.h"
#include "widgets/picture/picture_view.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"
#include "workbench/preview_transform.h"

namespace {

constexpr int overviewSide = 600;
constexpr QColor outsideMask(0, 0, 0, 150);

FrameSettings frameAtFullSize(const Workbench& workbench) {
  return frameAtFileSize(workbench.frame(), describeDevice(workbench.picture()));
}

MaskPlacement placementAtFullSize(const FrameSettings& frame, const PictureFacts& picture) {
  const Rect unturned = frameGeometry(frame, describeDevice(picture)).picture;
  const OrientationEntry steps = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
  return {orientRect(unturned, unturned, steps), steps};
}

}  // namespace

DustDetail::DustDetail(Workbench& workbench, PictureView& navigator, std::function<DustRoad()> takeRoad)
    : workbench_(workbench),
      navigator_(navigator),
      takeRoad_(std::move(takeRoad)),
      renderer_(std::make_shared<DustRenderer>(workbench.frame(), workbench.picture(), workbench.road())),
      placement_(placementAtFullSize(frameAtFullSize(workbench), workbench.picture())),
      frame_(DetailGeometry(frameAtFullSize(workbench), workbench.picture()).framePixels()),
      navigatorTool_(frame_, [this](const Rect& view) { moveView(view); }),
      onPreview_(
          comparisonTool_, [this] { return toPreview(); },
          [this](QPainter& painter) {
            painter.setClipRect(toQRect(view_));
            paintMask(painter);
          }),
      onNavigator_(
          navigatorTool_, [this] { return toNavigator(); },
          [this](QPainter& painter) { paintMask(painter); }),
      previewScope_(workbench.useTool(onPreview_)) {
  navigator.setZoomable(false);
  navigator.setTool(&onNavigator_);
  const auto tell = [this](const std::string& text) {
    if (showStatus) showStatus(text);
  };
  rendering_.onFailure = [tell](const Outcome& outcome) { tell(outcome.reason); };
  rendering_.onProgress = [tell](const ProgressState& state) {
    if (!state.text.empty()) tell(state.text + " " + std::to_string(int(state.fraction * 100)) + " %");
  };
  connect(&workbench, &Workbench::frameChanged, this, &DustDetail::refresh);
  connect(&workbench, &Workbench::preferencesChanged, this, &DustDetail::refresh);
  connect(&workbench, &Workbench::previewChanged, this, [this] { moveView(viewAround(rectCenter(view_))); });
  watchHeldKeys(*this, [this](Qt::Key, bool) { followKeys(); });
  moveView(viewAround(rectCenter(frame_)));
  renderOverview();
}

DustDetail::~DustDetail() {
  navigator_.setTool(nullptr);
}

std::vector<MaskSurface> DustDetail::maskSurfaces() {
  const auto placement = [this] { return placement_; };
  return {{placement, std::bind_front(&DetailSurface::borrow, &onPreview_)},
          {placement, std::bind_front(&DetailSurface::borrow, &onNavigator_)}};
}

ToolScope DustDetail::drawWithKeys(MaskControls& masks) {
  onPreview_.setToolOfKeys([this, &masks](Qt::KeyboardModifiers keys) {
    const bool showsInfrared =
        infrared_ && isKeyOrButtonDown(Qt::Key_Control) && isKeyOrButtonDown(Qt::Key_Shift);
    return masks.lendTool(showsInfrared ? Qt::NoModifier : keys, 0);
  });
  onNavigator_.setToolOfKeys([&masks](Qt::KeyboardModifiers keys) { return masks.lendTool(keys, 1); });
  return ToolScope([this] {
    onPreview_.setToolOfKeys({});
    onNavigator_.setToolOfKeys({});
  });
}

const DefectRemovalSettings& DustDetail::currentLayer() const {
  const DefectLayerBlock& block = workbench_.frame().defectSettings;
  return block.layers[block.currentLayer - 1];
}

int DustDetail::magnification() const {
  const QSize room = seenRect(workbench_.preview().geometry).size().toSize();
  return std::max(std::min(room.width() / std::max(rectWidth(frame_), 1),
                           room.height() / std::max(rectHeight(frame_), 1)),
                  1);
}

Rect DustDetail::viewAround(Point middle) const {
  const QSize room = seenRect(workbench_.preview().geometry).size().toSize();
  const Rect view = offsetRect({0, 0, room.width(), room.height()}, middle.x - room.width() / 2,
                               middle.y - room.height() / 2);
  return clipRectTo(moveRectInside(view, frame_), frame_);
}

void DustDetail::moveView(const Rect& view) {
  view_ = view;
  comparisonTool_.setView(view);
  navigatorTool_.setView(view);
  refresh();
}

QTransform DustDetail::toPreview() const {
  const int scale = magnification();
  const QSize spare = seenRect(workbench_.preview().geometry).size().toSize() - toQRect(view_).size() * scale;
  return QTransform::fromTranslate(spare.width() / 2, spare.height() / 2)
      .scale(scale, scale)
      .translate(-view_.left, -view_.top);
}

QTransform DustDetail::toNavigator() const {
  const QSizeF size = navigator_.pictureSize();
  return QTransform::fromScale(size.width() / std::max(rectWidth(frame_), 1),
                               size.height() / std::max(rectHeight(frame_), 1))
      .translate(-frame_.left, -frame_.top);
}

void DustDetail::renderAgain() {
  requested_.reset();
  refresh();
}

void DustDetail::refresh() {
  const PreferencesRecord& preferences = workbench_.preferences();
  const Request request{view_, workbench_.frame().defectSettings,
                        DustView(preferences.Internal_DSC_Display_Mode),
                        preferences.Internal_DSC_Expert_Mode_On};
  if (toQRect(view_).isEmpty() || std::exchange(requested_, request) == request) return;
  mask_ = findMask(workbench_.deviceStore(), workbench_.appStore(), textFromField(currentLayer().maskName));
  repaint();
  if (showStatus) showStatus(stringText(Text::computingDetail));
  rendering_.startNext(
      [request, renderer = renderer_, road = takeRoad_()](Progress& progress) {
        return renderer->render(request.view, request.layers, request.shown, road, progress);
      },
      [this](const DustPictures& done) { showPictures(done); });
}

void DustDetail::showPictures(const DustPictures& done) {
  ComparisonTool::Pictures pictures = comparisonTool_.pictures();
  pictures.corner = {done.pixels.left, done.pixels.top};
  pictures.cleaned = workbench_.toScreen(done.cleaned);
  if (std::exchange(original_, done.original) != done.original)
    pictures.original = workbench_.toScreen(*original_);
  if (std::exchange(infrared_, done.infrared) != done.infrared)
    pictures.infrared = infrared_ ? workbench_.toScreen(*infrared_) : QImage();
  comparisonTool_.setPictures(std::move(pictures));
  if (showStatus && !rendering_.isBusy()) showStatus({});
  repaint();
}

/// A failure here is one of the detail too, and is told there.
void DustDetail::renderOverview() {
  overview_.start(
      [renderer = renderer_](Progress& progress) { return renderer->renderOverview(overviewSide, progress); },
      [this](const Bitmap& overview) { navigator_.setPicture(workbench_.toScreen(overview)); });
}

const ComparisonTool::Pictures& DustDetail::finish() {
  overview_.finish();
  rendering_.finish();
  return comparisonTool_.pictures();
}

void DustDetail::setComparing(bool isComparing) {
  comparisonTool_.setComparing(isComparing);
  repaint();
}

std::optional<DefectRemovalSettings> DustDetail::estimate(QWidget* owner) {
  std::optional<DefectRemovalSettings> found;
  const auto work = [layer = currentLayer(), middle = viewAround(rectCenter(frame_)), renderer = renderer_,
                     road = takeRoad_()](Progress& progress) {
    return renderer->estimate(layer, middle, road, progress);
  };
  // The user can cancel only the work that is waited for.
  rendering_.cancel();
  const Outcome outcome =
      attempt([&] { found = runWithProgress(owner, {.message = stringText(Text::initializing)}, work); });
  if (outcome.hasFailed()) showError(outcome.reason, owner);
  renderAgain();
  return found;
}

/// Ctrl with Shift shows the infrared channel, Ctrl with Alt what the mask leaves out.
void DustDetail::followKeys() {
  const bool hasControl = isKeyOrButtonDown(Qt::Key_Control), hasShift = isKeyOrButtonDown(Qt::Key_Shift);
  comparisonTool_.setInfraredShown(hasControl && hasShift);
  darkensOutsideMask_ = hasControl && !hasShift && isKeyOrButtonDown(Qt::Key_Alt);
  repaint();
}

void DustDetail::paintMask(QPainter& painter) const {
  if (!mask_) return;
  if (darkensOutsideMask_) {
    const Region outside =
        Region(frame_) - placeStoredMask(*mask_, placement_.orientation, placement_.picture);
    for (const Rect& piece : outside.rects()) painter.fillRect(toQRect(piece), outsideMask);
  }
  drawMaskOutline(painter, *mask_, placement_);
}

void DustDetail::repaint() {
  workbench_.repaintTools();
  navigator_.update();
}
