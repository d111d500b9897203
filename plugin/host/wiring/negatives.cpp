#include "host/wiring/negatives.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDockWidget>
#include <QScreen>

#include "film/ui/negative_dialog.h"
#include "host/wiring/automatic.h"
#include "mainwindow/command_ids.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/palette_links.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/windows/main_window.h"

namespace {

constexpr int togglePolarity = 1568;
/// Points; on a narrower screen, panels on both sides would leave the picture less room than one of them has.
constexpr int roomForBothSides = 1100;

FilmLinks filmLinksOf(MainWorkbench& workbench) {
  const Session& session = workbench.session();
  return {session.films(),
          [&session] { return sourceGammaOf(session.image(), session.runSettings().gammas); },
          [&workbench] {
            const auto correct = [&workbench] { correctFrameIfPossible(workbench); };
            QMetaObject::invokeMethod(&workbench, correct, Qt::QueuedConnection);
          },
          [&workbench](const FrameSettings& frame) { return hiddenPreviewOf(workbench, frame); }};
}

class Negatives : public QObject {
 public:
  explicit Negatives(MainWorkbench& workbench)
      : QObject(&workbench), workbench_(workbench), bench_(workbench, filmLinksOf(workbench)) {
    connect(&workbench, &MainWorkbench::frameGestureEnded, &bench_, &FilmBench::endGesture);
    connect(&workbench, &MainWorkbench::workTaken, &bench_, &FilmBench::followWork);
    connect(&workbench, &Workbench::preferencesChanged, this, &Negatives::showOrHideNegativeDialog);
    connect(&bench_, &FilmBench::editingChanged, this, &Negatives::lockOtherPanels);
    workbench.commands().add(togglePolarity,
                             {.run = [this](const CommandCall&) { choose(!bench_.isNegative()); }});
    workbench.commands().addGuard([this](int id) { return allows(id); });
    showOrHideNegativeDialog();
  }

  void choose(bool isNegative) {
    if (isNegative == bench_.isNegative()) return workbench_.session().openNewPicturesAsNegatives(isNegative);
    FrameList frames = workbench_.frames();
    for (FrameSettings& frame : frames) frame.invert = 0;
    if (frames != workbench_.frames()) workbench_.replaceFrames(std::move(frames));
    workbench_.editPreferences(
        [=](PreferencesRecord& preferences) { preferences.Internal_Negative = isNegative; });
    emit workbench_.pictureChanged();
    bench_.endGesture();
    // What the automatic has found for the other kind of picture is of no use now.
    if (workbench_.preferences().Auto_On_Open && !workbench_.session().isPictureAside())
      workbench_.runPrescan();
  }

 private:
  /// It stands on the left, where it takes no room from the palette, or else becomes its neighbour.
  void showOrHideNegativeDialog() {
    const bool isShown = bench_.isNegative() && !workbench_.preferences().Internal_IsInMARLDMode;
    if (!dock_ && isShown) {
      auto& window = dynamic_cast<CblMainWindow&>(*workbench_.window());
      const bool isWide = window.screen()->availableSize().width() >= roomForBothSides;
      dock_ = window.addDock("negative", stringText(Text::negative), new NegativeDialog(bench_), true,
                             isWide ? Qt::LeftDockWidgetArea : Qt::RightDockWidgetArea);
      dock_->installEventFilter(this);
    }
    if (dock_) dock_->setVisible(isShown);
  }

  /// Curves that are being edited would be lost to another frame or picture, and no file is made with them.
  bool allows(int id) {
    if (!bench_.isFilmCurveEditing() || id == command::zoomChoice) return true;
    workbench_.shell().showHint(stringText(Text::filmCurveEditingHint));
    QApplication::beep();
    return false;
  }

  void lockOtherPanels() {
    for (QDockWidget* panel : workbench_.window()->findChildren<QDockWidget*>())
      if (panel != dock_) panel->setEnabled(!bench_.isFilmCurveEditing());
    workbench_.shell().showHint(bench_.isFilmCurveEditing() ? stringText(Text::filmCurveEditingHint) : "");
  }

  /// To close the dialog is to choose "Positiv".
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Close || !workbench_.window()->isVisible()) return false;
    event->ignore();
    bench_.isFilmCurveEditing() ? QApplication::beep() : choose(false);
    return true;
  }

  MainWorkbench& workbench_;
  FilmBench bench_;
  QPointer<QDockWidget> dock_;
};

}  // namespace

void wireNegatives(MainWorkbench& workbench, PaletteLinks& palette) {
  auto* negatives = new Negatives(workbench);
  palette.negatives = {[&workbench] { return workbench.picture().mode.negative; },
                       [negatives](bool isNegative) { negatives->choose(isNegative); }};
  workbench.commands().refresh();
}
