#include "workbench/detail/detail_view.h"

#include <QHideEvent>
#include <vector>

#include "imaging/bitmap_rows.h"
#include "platform/string_table.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"

namespace {

enum Label { zoomText = 1416, beforeCaption = 1535, afterCaption = 1536 };
constexpr int detailTips = 7600;
constexpr int highestZoom = 8;
constexpr RecordType placeType{"DtlP"};

/// A long caption takes two lines, so that it doesn't widen the dialog.
std::string folded(std::string caption) {
  constexpr std::size_t longestLine = 18;
  const std::size_t gap = caption.rfind(' ');
  if (caption.size() > longestLine && gap != std::string::npos) caption[gap] = '\n';
  return caption;
}

DoublePoint startingPlace(Workbench& workbench) {
  const DoubleRect frame = workbench.frame().scanRect();
  DoublePoint place;
  const bool isKept = workbench.deviceStore().readRecord(placeType, firstUserRecordId, place);
  if (isKept && rectDoubleInside({place.x, place.y, 0, 0}, frame)) return place;
  return {frame.x + frame.width / 2, frame.y + frame.height / 2};
}

void makeMonochrome(Bitmap& bitmap) {
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) {
      std::uint8_t* pixel = bitmap.pixel(x, y);
      std::fill_n(pixel, 3, std::uint8_t(qGray(pixel[0], pixel[1], pixel[2])));
    }
  }
}

}  // namespace

/// What one side needs, and what the worker makes of it.
struct DetailView::Job {
  Side* side;
  FrameSettings frame;
  Point corner;
  Bitmap pixels = {};
};

DetailView::DetailView(Workbench* workbench)
    : CblDialog(nullptr, {}),
      workbench_(*workbench),
      road_(workbench->road()),
      place_(startingPlace(*workbench)),
      tool_(*workbench, [this](DoublePoint middle) { setPlace(middle); }) {
  setContent(column(
      {row({control<DetailPane>(beforePane).stretched(), control<DetailPane>(afterPane).stretched()})
           .stretched(),
       row({space(), label(beforeCaption, stringText(Text::before)), space(),
            toolButton(zoomOut, "zoom-out").small(), label(zoomText), toolButton(zoomIn, "zoom-in").small(),
            space(), label(afterCaption, stringText(Text::after)), space()})}));
  registerDialogToolTips(*this, detailTips);
  before_ = {item<DetailPane>(*this, beforePane), workbench_.frame()};
  after_ = {item<DetailPane>(*this, afterPane), workbench_.frame()};

  for (DetailPane* pane : {before_.pane, after_.pane}) {
    connect(pane, &DetailPane::pulled, this, [this](QPoint step) {
      setPlace(geometry().middleOf(offsetRect(view(zoom_), -step.x(), -step.y())));
    });
  }
  connect(after_.pane, &DetailPane::resized, this, &DetailView::refresh);
  connect(after_.pane, &DetailPane::held, this, [this](bool isHeld) {
    isComparing_ = isHeld;
    showPictures();
  });
  connect(workbench, &Workbench::preferencesChanged, this, &DetailView::renderAgain);
  rendering_.onFailure = [this](const Outcome& outcome) { after_.pane->showProblem(outcome.reason); };
}

DetailView::~DetailView() {
  // The panes outlive the members that their signals reach.
  for (DetailPane* pane : {before_.pane, after_.pane}) pane->disconnect(this);
}

void DetailView::compare(const FrameSettings& before, const FrameSettings& after) {
  if (before == before_.frame && after == after_.frame) return;
  before_.frame = before;
  after_.frame = after;
  refresh();
}

void DetailView::setCaptions(const std::string& before, const std::string& after) {
  setDlgItemText(*this, beforeCaption, folded(before));
  setDlgItemText(*this, afterCaption, folded(after));
}

void DetailView::setMonochrome(bool monochrome) {
  if (std::exchange(isMonochrome_, monochrome) != monochrome) renderAgain();
}

void DetailView::renderAgain() {
  rendering_.cancel();
  road_ = workbench_.road();
  before_.rendered.reset();
  after_.rendered.reset();
  refresh();
}

void DetailView::setPlace(DoublePoint place) {
  if (std::exchange(place_, place) == place) return;
  refresh();
  emit placeChanged();
}

void DetailView::onCommand(int id) {
  if (id != zoomIn && id != zoomOut) return;
  zoom_ = std::clamp(zoom_ + (id == zoomIn ? 1 : -1), 1, highestZoom);
  showPictures();
}

void DetailView::showEvent(QShowEvent* event) {
  CblDialog::showEvent(event);
  if (!toolScope_) toolScope_ = workbench_.useTool(tool_);
  refresh();
}

void DetailView::hideEvent(QHideEvent* event) {
  if (event->spontaneous()) return;
  toolScope_ = {};
  rendering_.cancel();
  // Losing the place isn't worth a message.
  workbench_.deviceStore().writeRecord(placeType, firstUserRecordId, place_, {});
}

void DetailView::refresh() {
  if (!isVisible() || rectWidth(geometry().framePixels()) <= 0) return;
  render();
  showPictures();
}

/// Makes what is seen without magnifying, so that the zoom needs no new pictures.
void DetailView::render() {
  const DetailGeometry detail = geometry();
  const Rect pixels = detail.withSurroundings(view(1), after_.frame);
  std::vector<Job> jobs;
  for (Side* side : {&before_, &after_}) {
    const FrameSettings frame = detail.frameOf(pixels, side->frame);
    if (side->rendered != frame) jobs.push_back({side, frame, {pixels.left, pixels.top}});
  }
  if (jobs.empty()) return rendering_.cancel();
  rendering_.startNext(
      [jobs, road = road_, monochrome = isMonochrome_](Progress& progress) mutable {
        for (Job& job : jobs) {
          job.pixels = bitmapOfRows(*road(job.frame, progress));
          if (monochrome) makeMonochrome(job.pixels);
        }
        return std::move(jobs);
      },
      [this](const std::vector<Job>& done) {
        for (const Job& job : done) take(job);
        // A side may have gone back to what it was while this was made.
        if (!rendering_.isBusy()) render();
        showPictures();
      });
}

void DetailView::take(const Job& job) {
  job.side->picture = {workbench_.toScreen(job.pixels), job.corner};
  job.side->rendered = job.frame;
  job.side->pane->showProblem({});
}

void DetailView::showPictures() {
  const Rect seen = view(zoom_);
  before_.pane->showPicture(before_.picture, seen, zoom_);
  after_.pane->showPicture((isComparing_ ? before_ : after_).picture, seen, zoom_);
  tool_.showArea(geometry().areaOf(seen));
  setDlgItemText(*this, zoomText, std::to_string(zoom_) + "x");
  enableDlgItem(*this, zoomOut, zoom_ > 1);
  enableDlgItem(*this, zoomIn, zoom_ < highestZoom);
}
