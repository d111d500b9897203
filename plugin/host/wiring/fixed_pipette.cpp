#include "host/wiring/fixed_pipette.h"

#include <QDockWidget>
#include <QKeyEvent>
#include <QMainWindow>
#include <cmath>

#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/densitometer/color_readout.h"
#include "session/session.h"
#include "tonal/ui/pipette/fixed_pipette.h"
#include "widgets/windows/main_window.h"
#include "workbench/preview_transform.h"

namespace {

// In points.
constexpr QSize fullestPanel(300, 260);
constexpr int gap = 24, coveredByDialogs = 600;  // some dialogs over the palette are a little wider

QDockWidget* lowestPanel(const QMainWindow& docks, Qt::DockWidgetArea side) {
  QDockWidget* lowest = nullptr;
  for (QDockWidget* panel : docks.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly)) {
    if (!panel->isVisible() || panel->isFloating() || docks.dockWidgetArea(panel) != side) continue;
    if (!lowest || panel->y() > lowest->y()) lowest = panel;
  }
  return lowest;
}

/// Shows the panel with the first measuring point, and takes all points away when the user closes it.
class PipetteDock : public QObject {
 public:
  PipetteDock(MainWorkbench& workbench, ToneTools& tools) : QObject(&workbench), workbench_(workbench) {
    // These come first, so that the panel reads with the new tables.
    for (const auto signal : {&Workbench::preferencesChanged, &Workbench::pictureChanged})
      connect(&workbench, signal, this, [this] { reader_.reset(); });
    pipette_ = new FixedPipette(tools, links());
    dock_ = workbench.shell().addPanel("fixedPipette", pipette_->windowTitle().toStdString(), pipette_, true);
    dock_->installEventFilter(this);
    dock_->setAttribute(Qt::WA_ShowWithoutActivating);
    dock_->hide();

    connect(&workbench, &MainWorkbench::measuringPointsChanged, pipette_,
            [this] { syncFixedPipetteDialog(); });
    // The points aren't stored, so the stored layout must not bring the panel back.
    connect(&workbench, &MainWorkbench::closing, dock_, &QWidget::hide);
    CommandRegistry& commands = workbench.commands();
    connect(&commands, &CommandRegistry::toolStarting, pipette_, &FixedPipette::updateFixedPipetteValues);
    connect(&commands, &CommandRegistry::finished, pipette_, [this, &commands] {
      if (!commands.isRunning()) pipette_->endComparison();
    });
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Close) workbench_.setMeasuringPoints({});
    if (event->type() == QEvent::KeyPress && dock_->isFloating())
      return takeKey(*static_cast<QKeyEvent*>(event));
    if (event->type() == QEvent::LayoutRequest && dock_->isFloating()) {
      QTimer::singleShot(0, dock_,
                         [dock = dock_] { dock->resize(dock->width(), dock->sizeHint().height()); });
    }
    return false;
  }

 private:
  /// The keys for closing mean this window; the others stay the main window's.
  bool takeKey(const QKeyEvent& key) {
    const int id = findAccelerator(mainAccelerators, key.keyCombination());
    if (id == closeWindowCommand || key.key() == Qt::Key_Escape) return dock_->close();
    if (id != 0) workbench_.commands().post(id);
    return id != 0;
  }

  void syncFixedPipetteDialog() {
    pipette_->refreshFixedPipetteDialog();
    const bool hasPoints = !workbench_.measuringPoints().empty();
    if (hasPoints && dock_->isHidden() && !dock_->isFloating()) findRoom();
    dock_->setVisible(hasPoints);
  }

  /// It goes below the other panels. Where these leave no room it becomes a tab of the lowest, unless dialogs
  /// would cover that; then it floats.
  void findRoom() {
    auto& docks = *static_cast<QMainWindow*>(dock_->parentWidget());
    const Qt::DockWidgetArea side = docks.dockWidgetArea(dock_);
    if (dynamic_cast<CblMainWindow&>(*workbench_.window()).hasRoomForDock(fullestPanel.height(), side))
      return;
    QDockWidget* lowest = lowestPanel(docks, side);
    if (lowest && lowest->y() >= coveredByDialogs && lowest->height() >= fullestPanel.height()) return;
    dock_->setFloating(true);
    dock_->resize(fullestPanel.width(), dock_->sizeHint().height());
    dock_->move(workbench_.dialogPlace().topLeft() + QPoint(-fullestPanel.width() - gap, gap));
  }

  PipetteLinks links() {
    std::vector<PipetteLinks::Space> spaces;
    for (int index = 0; index < readoutSpaceCount; ++index) {
      const auto space = ReadoutSpace(index);
      spaces.push_back({readoutSpaceName(space), readoutLabels(space)});
    }
    const auto asDelivered = [this](const ColorReading& reading, int space) {
      return reader().asDelivered(reading, workbench_.frame(), ReadoutSpace(space));
    };
    return {[this] { return pointsOnPreview(); }, spaces, asDelivered,
            std::bind_front(&PipetteDock::read, this)};
  }

  std::vector<Point> pointsOnPreview() const {
    std::vector<Point> pixels;
    for (const DoublePoint point : workbench_.measuringPoints()) {
      const QPointF place = toPreview(point, workbench_.preview().geometry);
      pixels.push_back({int(std::floor(place.x())), int(std::floor(place.y()))});
    }
    return pixels;
  }

  ColorReader& reader() {
    const Session& session = workbench_.session();
    if (!reader_) reader_.emplace(session.runSettings().colors, session.workingSpace(), session.host());
    return *reader_;
  }

  PipetteLinks::Numbers read(RgbColor color, int space) {
    ColorReadout readout = reader().read(color, ReadoutSpace(space));
    return {std::move(readout.values), readout.printedInstead};
  }

  MainWorkbench& workbench_;
  FixedPipette* pipette_ = nullptr;
  QDockWidget* dock_ = nullptr;
  std::optional<ColorReader> reader_;
};

}  // namespace

void wireFixedPipette(MainWorkbench& workbench, ToneTools& tools) {
  new PipetteDock(workbench, tools);
}
