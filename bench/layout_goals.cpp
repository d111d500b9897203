// The print dialog in its real window: a page of 100 pictures on two million pixels with a printer profile, a
// layout of 500 pictures, templates and documents.

#include <QAbstractButton>
#include <QApplication>
#include <QImage>
#include <QMouseEvent>
#include <QSlider>
#include <QTabWidget>
#include <QThread>

#include "bench/goal.h"
#include "bench/hold_watch.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "print/dialog/panel/picture_fields.h"
#include "print/dialog/print_dialog.h"
#include "print/layout/frame_geometry.h"
#include "print/layout/layout_document.h"
#include "print/layout/layout_export.h"
#include "print/layout/templates.h"
#include "widgets/look/look.h"

namespace {

// Drives the real print dialog with commands and mouse events and times how soon it has answered
// and redrawn. `main` places 500 pictures in a first dialog, keeps the layout and closes it, then
// opens a second one that finds them there, which the editing and template goals share.
// `waitUntilSharp` stands between the steps, so that pictures still being read for one don't slow
// the next. Saving, loading and exporting work on a copy of the layout taken before the first
// dialog closed.
constexpr int fileCount = 500;

ListedPictures makePictures(const GoalHome& home) {
  QImage picture(1800, 1200, QImage::Format_RGB32);
  for (int y = 0; y < picture.height(); ++y) {
    // The colours stay within a byte: red reaches 1799 / 8 = 224, green 1199 / 5 = 239 and blue 63
    // + 90 = 153.
    for (int x = 0; x < picture.width(); ++x) picture.setPixel(x, y, qRgb(x / 8, y / 5, (x * y) % 64 + 90));
  }
  require(createFolderTree(home.at("pictures")) && picture.save(home.at("first.jpg").c_str(), "JPEG", 90),
          "a picture");
  ListedPictures pictures;
  const ThumbnailService thumbnails({});
  TaskGroup tasks;
  for (int index = 0; index < fileCount; ++index) {
    const std::string path = home.at("pictures/" + std::to_string(index) + ".jpg");
    std::filesystem::copy_file(home.at("first.jpg"), path);
    // The path is captured by value, because the loop moves on before the task may run. A
    // thumbnail that fails is passed over, as the outcome isn't looked at.
    tasks.start([=](Progress&) { thumbnails.prepareThumbnail(path); }, [](const Outcome&) {});
    pictures.push_back({path});
  }
  // The tasks are finished here, so their work doesn't run into the figures of the dialog.
  tasks.finish();
  return pictures;
}

void waitUntilSharp(CblPrintDialog& dialog) {
  // Asks for 150 quiet turns in a row, at least 150 ms, and a busy one starts the count again. A
  // single quiet turn could fall between two pictures.
  for (int quietTurns = 0; quietTurns < 150; quietTurns = dialog.pictures().isBusy() ? 0 : quietTurns + 1) {
    QApplication::processEvents();
    QThread::msleep(1);
  }
}

template <class Work>
double shownMilliseconds(Work work) {
  // Widgets only queue their repaint, so the events are handled within the timed part and the
  // drawing counts.
  return millisecondsOf([&] {
    work();
    QApplication::processEvents();
  });
}

/// Nine of ten steps are at least this fast.
template <class Step>
double usualStep(Step step) {
  std::vector<double> times;
  for (int index = 1; index <= 40; ++index) times.push_back(shownMilliseconds([&] { step(index); }));
  std::ranges::sort(times);
  // Of 40 sorted times this is index 36, the 37th, so the three slowest steps are left out.
  return times[times.size() * 9 / 10];
}

// Drags from a point on the page, which the page transform turns into a place on the viewport,
// while `stride` is in the viewport's own units. The events are sent directly, so each is handled
// before `sendEvent` returns.
double dragSteps(CblPrintDialog& dialog, DoublePoint from, QPointF stride) {
  QWidget& sheet = *dialog.canvas().viewport();
  const QPointF start = dialog.canvas().pageTransform().map(QPointF(from.x, from.y));
  const auto send = [&](QEvent::Type type, QPointF place) {
    // In a move no button causes the event, but the left one is held, so it stands only in the
    // second argument.
    QMouseEvent event(type, place, sheet.mapToGlobal(place),
                      type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(&sheet, &event);
  };
  send(QEvent::MouseButtonPress, start);
  // Copied after the press, so that only the moves can make the difference that is required below.
  const LayoutPage before = dialog.editor().page();
  const double time = usualStep([&](int step) { send(QEvent::MouseMove, start + step * stride); });
  require(dialog.editor().page() != before, "a drag changes the page");
  // The 40 is the number of steps in `usualStep`, so the button is released where the last move
  // ended.
  send(QEvent::MouseButtonRelease, start + 40 * stride);
  return time;
}

void measureEditing(CblPrintDialog& dialog) {
  LayoutEditor& editor = dialog.editor();
  editor.change([](Layout& layout) {
    layout.currentPage = 0;
    // Every third picture is turned, so that the page also has slanted ones to draw.
    for (std::size_t index = 0; index < layout.page().elements.size(); index += 3)
      layout.page().elements[index].angle = 20;
  });
  require(editor.page().elements.size() >= 100, "100 pictures on the page");
  {
    const HoldWatch watch;
    waitUntilSharp(dialog);
    goal("longest hold while pictures are read", watch.longestMilliseconds(), 50, "ms");
  }
  // A function and not a value, because each drag changes the frame and the next one has to start
  // from the new place.
  const auto top = [&] { return editor.page().elements.back(); };
  goal("a step of moving", dragSteps(dialog, centerOf(top().frame), {-6, -14}), 16, "ms");
  const auto handleAt = [&](DoublePoint offset) {
    // The offset is meant for the upright frame and is then turned about the centre by the
    // picture's angle. Half the width and half the height thus lead to a corner, however the
    // picture is turned.
    return turnPoint(centerOf(top().frame) + offset, top().angle, centerOf(top().frame));
  };
  goal("a step of sizing",
       dragSteps(dialog, handleAt({top().frame.width / 2, top().frame.height / 2}), {8, 8}), 16, "ms");
  // The grip lies outside the frame, 20 points beyond the middle of a side. `pointSize` converts
  // these to the page's measure, so the distance on the screen doesn't depend on the zoom.
  const DoublePoint grip = handleAt({top().frame.width / 2 + 20 * dialog.canvas().pointSize(), 0});
  goal("a step of turning", dragSteps(dialog, grip, {-4, 6}), 16, "ms");
  auto* slider = item<QAbstractSlider>(dialog.panel().pictureFields(), 1430);
  goal("a step of the resolution slider",
       usualStep([&](int) { slider->triggerAction(QAbstractSlider::SliderSingleStepSub); }), 16, "ms");
  editor.undo();
  editor.amend(selectAllOnPage);
  showFigure("a step of moving all pictures", dragSteps(dialog, centerOf(top().frame), {1, 1}), "ms");

  goal("another zoom", shownMilliseconds([&] { dialog.canvas().setZoom(2); }), 50, "ms");
  waitUntilSharp(dialog);
  dialog.canvas().setZoom({});
  double slowest = 0;
  // Starts at 1, because page 0 is the one shown so far, and a change to it would cost little.
  for (int page = 1; page < editor.layout().pageCount(); ++page) {
    slowest = std::max(slowest, shownMilliseconds([&] {
                         editor.amend([&](Layout& layout) { layout.currentPage = page; });
                       }));
    // Outside the timed part, so each page begins with no reading left over from the one before.
    waitUntilSharp(dialog);
  }
  goal("another page", slowest, 50, "ms");
}

void measureTemplates(CblPrintDialog& dialog) {
  const TemplateRecord grid = *generateGridLayout(10, 10, dialog.editor().paper(), {2, 2});
  {
    CblTemplateStore store(getTemplatesFolder());
    // Fills the store up to 199 templates, however many it begins with, and the grid makes it 200.
    // The current size serves as the name, so each new name differs from the others added here.
    // The name is assigned first, and the key is made from it in the same expression.
    for (CblTemplateEntry entry = store.entries().front(); store.entries().size() < 199;) {
      entry.key = CblTemplateStore::userKeyFor(entry.record.name = std::to_string(store.entries().size()));
      require(store.addTemplate(entry), "a template");
    }
    require(store.addTemplate({CblTemplateStore::userKeyFor("grid"), grid}), "a template");
  }
  auto* tabs = item<QTabWidget>(dialog.panel(), PrintPanel::pages);
  goal("the tab with 200 templates", shownMilliseconds([&] { tabs->setCurrentIndex(1); }), 100, "ms");
  dialog.editor().amend([](Layout& layout) { layout.currentPage = 1; });
  waitUntilSharp(dialog);
  const auto apply = [&] { dialog.commands().selectTemplate(CblTemplateStore::userKeyFor("grid")); };
  goal("a template of 100 cells", shownMilliseconds(apply), 50, "ms");
}

void measureDocuments(const Layout& layout, const GoalHome& home) {
  goal("saving 500 elements", bestMilliseconds([&] { saveLayoutDocument(layout, home.at("a.xml")); }), 300,
       "ms");
  goal("loading them", bestMilliseconds([&] { loadLayoutDocument(home.at("a.xml")); }), 300, "ms");
  require(createFolderTree(home.at("export")), "a folder");
  // Writes out what earlier steps have left in memory, so that the `sync` after the copy doesn't
  // pay for it.
  runShell("sync");
  const double copying =
      shellMilliseconds("cp -r " + home.at("pictures") + ' ' + home.at("copy") + " && sync", 1);
  Progress progress;
  const double exporting = millisecondsOf([&] { exportLayout(layout, home.at("export/a.xml"), progress); });
  // When the copy takes 500 ms, the export may take 600.
  goal("an export, against cp and sync", exporting / copying, 1.2, "x");
}

}  // namespace

int main(int count, char** arguments) {
  const GoalHome home;
  // The 0 leaves a platform alone that the caller has set, so the dialog can also be watched on a
  // screen.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  // Leads to a path in the new home where no server listens, so the machine's printers play no
  // part.
  setenv("CUPS_SERVER", home.at("no-server").c_str(), 1);
  QApplication application(count, arguments);
  applyLook(application);
  const ListedPictures pictures = makePictures(home);

  TaggedRecordFile store;
  require(store.open(home.at("app.prf")) == StoreStatus::open, "a store");
  PrintDialogSetup setup{.appStore = store, .folder = home.at("pictures")};
  setup.settings.colors.workingProfile = standardProfilePath(StandardProfile::sRgb);
  const PrintDialogSettings settings{.size = {.longSide = 2.7},
                                     .printerProfile = standardProfilePath(StandardProfile::adobeRgb),
                                     .minimumMargins = {1, 1}};
  require(savePrintDialogSettings(store, settings), "the settings");
  // Optional, so that one dialog can be destroyed and another made in its place by `open`.
  std::optional<CblPrintDialog> dialog;
  const auto open = [&] {
    dialog.emplace(setup);
    dialog->resize(1920, 1400);
    dialog->show();
  };

  open();
  QApplication::processEvents();
  // The answer stands in for the user's, who would be asked when the first page is full.
  QTimer answering;
  answering.callOnTimeout([&] {
    for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>()) {
      if (button->isVisible() && button->text() == "Neu") button->click();
    }
  });
  answering.start(5);
  goal("placing 500 files", shownMilliseconds([&] { dialog->commands().addFilesToPage(pictures); }), 1000,
       "ms");
  answering.stop();
  // A copy, since the dialog that owns the layout is destroyed below.
  const Layout placed = dialog->editor().layout();
  // The layout has to be kept before the dialog goes, or the second one would open without the
  // pictures.
  require(picturePaths(placed).size() == fileCount && dialog->editor().keep(),
          "all pictures are placed and kept");
  dialog.reset();

  // Covers both the opening and all the editing, so the memory goal is for a dialog in use and not
  // just shown.
  const double memory = addedMegabytes([&] {
    goal("opening with them", shownMilliseconds(open), 300, "ms");
    measureEditing(*dialog);
  });
  goal("memory of the dialog", memory, 250, "MB");
  measureTemplates(*dialog);
  measureDocuments(placed, home);
  return goalsResult();
}
