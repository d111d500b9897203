#include "host/wiring/compact_window.h"

#include <QDockWidget>
#include <QEvent>
#include <QTimer>
#include <QWindow>
#include <algorithm>

#include "dialoglibrary/qt_library.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/action_buttons.h"
#include "mainwindow/palette/frame_page.h"
#include "mainwindow/palette/frame_size.h"
#include "mainwindow/preview/preview_feed.h"
#include "session/session.h"
#include "session/ui/about.h"
#include "sharpen/filter_settings.h"

namespace {

/// Whoever works with the compact window goes without these.
constexpr int hiddenTools[] = {
    command::findFrames,     command::frameNumbers,      command::deleteFrame,
    command::extremePoints,  command::adaptiveContrast,  command::redEyes,
    command::cloning,        command::dustRemoval,       command::scannerDustRemoval,
    command::iptc,           command::dustRemovalDialog, command::scannerCalibration,
    command::grainReduction, command::lampBrightness,    command::focus,
    command::eject,          command::sixColors,         command::multiSampling,
    command::multiExposure,  command::stripOffset,       command::sourceOption,
    command::filmFormat,     command::it8Calibration,    command::print,
    command::jobManager,     command::hotFolder,         command::assistant};

struct Quality {
  int code;
  Text name;
  int resolution;
  int below;  ///< Frames with less than this take it.
};
constexpr Quality qualities[] = {{4, Text::targetWeb, 72, 111},
                                 {5, Text::targetStandardPrint, 150, 225},
                                 {6, Text::targetPhotoPrint, 300, INT16_MAX + 1}};
constexpr int firstFilterCode = 200;
constexpr int scaleSteps = 5;
constexpr double smallestScale = 25, largestScale = 400;

const Quality& qualityFor(int resolution) {
  return *std::ranges::find_if(qualities, [=](const Quality& quality) { return resolution < quality.below; });
}

double meanScale(const FrameSettings& frame) {
  return (double(frame.scaleX) + frame.scaleY) / 2;
}

/// The filters that need no settings, and any that the frame has already.
MarldItemTable filterTableOf(const MainWorkbench& workbench) {
  MarldItemTable table;
  const FrameSettings& frame = workbench.frame();
  if (isLineArt(frame) || isUnprocessed(frame)) return table;
  const bool isGrainRemoval = frame.filterMode == EblFilterMode::tolxAndUnsharpMask;
  const EblFilterMode own = isGrainRemoval ? EblFilterMode::tolx : frame.filterMode;
  for (int code = firstFilterCode; const EblFilterMode mode : filtersFor(workbench.session().device())) {
    const bool isPlainDescreening = mode == EblFilterMode::autoDescreenIntense;
    if (mode == EblFilterMode::none || isAutoSharpening(mode) || isPlainDescreening || mode == own)
      table.entries.push_back(
          {stringText(isPlainDescreening ? Text::descreening : nameOfFilterMode(mode)), code});
    if (mode == own) table.currentCode = code;
    ++code;
  }
  return table;
}

MarldItemTable qualityTableOf(const FrameSettings& frame) {
  MarldItemTable table{.currentCode = qualityFor(frame.resolution).code};
  for (const Quality& quality : qualities) table.entries.push_back({stringText(quality.name), quality.code});
  return table;
}

class CompactWindow : public QObject {
 public:
  CompactWindow(MainWorkbench& workbench, const PaletteLinks& palette)
      : QObject(&workbench), workbench_(workbench), palette_(palette), window_(*workbench.window()) {
    window_.installEventFilter(this);
    workbench.commands().addHider(
        [this](int id) { return isInUse_ && std::ranges::count(hiddenTools, id) != 0; });
    connect(&workbench, &Workbench::preferencesChanged, this, &CompactWindow::followPreference);
    connect(&workbench, &MainWorkbench::closing, this, &CompactWindow::endUse);
    // It hears of all that the palette shows.
    following_.setSingleShot(true);
    following_.callOnTimeout(this, &CompactWindow::follow);
    connect(&workbench.commands(), &CommandRegistry::statesChanged, &following_, qOverload<>(&QTimer::start));
    connect(&workbench.feed(), &PreviewFeed::loadingChanged, this, &CompactWindow::tellOfPrescan);
  }

 private:
  bool isWanted() const {
    const HostFacts& host = workbench_.session().host();
    return workbench_.preferences().Internal_IsInMARLDMode && !host.isHotFolderHost() && !host.isDirectHost();
  }

  /// The compact window comes and goes with the main window, which has its place once the screen shows it.
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (watched == &window_ && event->type() == QEvent::Show)
      window_.windowHandle()->installEventFilter(this);
    if (watched == &window_ && event->type() == QEvent::Hide && !event->spontaneous()) close();
    if (watched == window_.windowHandle() && event->type() == QEvent::Expose)
      QMetaObject::invokeMethod(this, &CompactWindow::followPreference, Qt::QueuedConnection);
    return false;
  }

  void followPreference() {
    if (!isWanted()) return endUse();
    if (!window_.isVisible() || !window_.windowHandle()->isExposed() || isOpen_) return;
    if (!isInUse_) replacePalette();
    open();
  }

  /// The main window gives up the room of the palette, so that the compact window covers no picture.
  void replacePalette() {
    isInUse_ = true;
    const QRect palette = workbench_.dialogPlace(), place = window_.geometry();
    place_ = palette.topLeft();
    for (auto* panel : window_.findChildren<QDockWidget*>()) {
      if (panel->isHidden()) continue;
      panel->hide();
      panels_.emplace_back(panel);
    }
    if (place.contains(palette.topLeft()) && !window_.isMaximized() && !window_.isFullScreen()) {
      window_.setMinimumWidth(0);  // Its layout hasn't heard yet that the panels are gone.
      window_.resize(palette.left() - place.left(), place.height());
      roomOfPalette_ = place.width() - window_.width();
    }
    workbench_.commands().refresh();
  }

  void endUse() {
    if (!std::exchange(isInUse_, false)) return;
    close();
    const QSize size = window_.size() + QSize(std::exchange(roomOfPalette_, 0), 0);
    // They stand in the order in which they were raised, and the last one comes to the front again.
    for (const QPointer<QDockWidget>& panel : std::exchange(panels_, {})) {
      if (panel) panel->show();
    }
    window_.resize(size);
    workbench_.commands().refresh();
  }

  void open() {
    isOpen_ = true;
    fitFrame();
    shown_ = fillMarldSettingsBlock();
    qtLibrary().createMARLD(&shown_);
    qtLibrary().initMARLD(nullptr);
    tellOfPrescan();
  }

  void close() {
    if (std::exchange(isOpen_, false)) tell({MarldSignal::close});
  }

  static void tell(const MarldMessage& message) { qtLibrary().signalToMARLD(&message); }

  void tellOfPrescan() const {
    if (isOpen_)
      tell({workbench_.feed().isLoading() ? MarldSignal::prescanStarted : MarldSignal::prescanEnded});
  }

  MarldSettingsBlock fillMarldSettingsBlock() {
    const auto queue = [self = QPointer(this)](const BridgeCallbackMessage& message) {
      if (!self) return;
      QMetaObject::invokeMethod(
          self, [self, message] { self->handleQtCallback(message); }, Qt::QueuedConnection);
    };
    const FrameSettings& frame = workbench_.frame();
    const MeasureUnit unit = workbench_.preferences().General_Measure_Units;
    return {.callback = queue,
            .owner = &window_,
            .windowX = place_.x(),
            .windowY = place_.y(),
            .title = stringText(Text::productName) + " v" + getPluginFileVersion(),
            .prescanText = stringText(openButtonText(workbench_, palette_, false)),
            .processText = stringText(Text::processButton),
            .quitText = stringText(quitButtonText(workbench_, palette_)),
            .filterTable = filterTableOf(workbench_),
            .qualityTable = qualityTableOf(frame),
            .zoomEnabled = true,
            .zoomSteps = scaleSteps,
            .zoomMin = smallestScale,
            .zoomMax = largestScale,
            .zoomScale = meanScale(frame),
            .outputWidth = frame.frameRect.width,
            .outputHeight = frame.frameRect.height,
            .rotation = frame.quarterTurns,
            .unitNames = {stringText(Text::unitInch), stringText(Text::unitCm)},
            .unitIndex = unit == MeasureUnit::pixel ? 2 : int(unit)};
  }

  /// The frame takes what the window can show, so that it is delivered as the window says.
  void fitFrame() {
    const MeasureUnit unit = workbench_.preferences().General_Measure_Units;
    if (unit == MeasureUnit::pica || unit == MeasureUnit::point) chooseUnitAfter(MeasureUnit::inch);
    const FrameSettings& frame = workbench_.frame();
    const int resolution = qualityFor(frame.resolution).resolution;
    const double scale = std::clamp(meanScale(frame), smallestScale, largestScale);
    if (frame.resolution == resolution && frame.scaleX == float(scale) && frame.scaleY == float(scale))
      return;
    changeSize([=](FrameSize& size) {
      size.keepPixelCount(false);
      size.enter(SizeField::resolution, resolution);
      size.enter(SizeField::widthScale, scale);
    });
  }

  /// Both scales become the same.
  void changeSize(const std::function<void(FrameSize& size)>& change) {
    FrameSettings frame = workbench_.frame();
    frame.scaleX = frame.scaleY = float(meanScale(frame));
    FrameSize size(frame, workbench_.session().device(), {}, {.equalScales = true});
    change(size);
    if (size.frame() == workbench_.frame()) return;
    workbench_.changeFrame(size.frame(), Refresh::settled);
  }

  void chooseUnitAfter(MeasureUnit before) {
    workbench_.editPreferences([=](PreferencesRecord& preferences) {
      preferences.General_Measure_Units = before;
      chooseNextSizeUnit(preferences);
    });
  }

  /// Tells the window what it doesn't show yet. New lists would take the user's hand off the old ones.
  void follow() {
    if (!isOpen_ || workbench_.commands().isRunning()) return;
    fitFrame();
    const MarldSettingsBlock before = std::exchange(shown_, fillMarldSettingsBlock());
    const auto tellChanged = [&](MarldSignal code, auto MarldSettingsBlock::*field) {
      if (shown_.*field != before.*field) tell({code, shown_.*field});
    };
    if (shown_.filterTable != before.filterTable || shown_.qualityTable != before.qualityTable ||
        shown_.unitIndex != before.unitIndex) {
      return tell({MarldSignal::settings, &shown_});
    }
    tellChanged(MarldSignal::outputWidth, &MarldSettingsBlock::outputWidth);
    tellChanged(MarldSignal::outputHeight, &MarldSettingsBlock::outputHeight);
    tellChanged(MarldSignal::rotation, &MarldSettingsBlock::rotation);
    tellChanged(MarldSignal::prescanText, &MarldSettingsBlock::prescanText);
    tellChanged(MarldSignal::quitText, &MarldSettingsBlock::quitText);
    tellChanged(MarldSignal::scale, &MarldSettingsBlock::zoomScale);
  }

  void handleQtCallback(const BridgeCallbackMessage& message) {
    CommandRegistry& commands = workbench_.commands();
    switch (message.code) {
      case BridgeEvent::process:
        commands.run(command::scan);
        break;
      case BridgeEvent::prescan:
        commands.run(command::openOrPreview);
        break;
      case BridgeEvent::quit:
        commands.run(command::quit);
        break;
      case BridgeEvent::standardMode:
        workbench_.editPreferences(
            [](PreferencesRecord& preferences) { preferences.Internal_IsInMARLDMode = false; });
        break;
      case BridgeEvent::firstUnit:
        shown_.unitIndex = 0;
        chooseUnitAfter(MeasureUnit::pixel);
        break;
      case BridgeEvent::secondUnit:
        shown_.unitIndex = 1;
        chooseUnitAfter(MeasureUnit::inch);
        break;
      case BridgeEvent::scale:
        shown_.zoomScale = message.scale;
        changeSize([&](FrameSize& size) { size.enter(SizeField::widthScale, message.scale); });
        break;
      default:
        chooseEntry(int(message.code));
    }
  }

  void chooseEntry(int code) {
    const auto* quality = std::ranges::find(qualities, code, &Quality::code);
    if (quality != std::end(qualities)) {
      shown_.qualityTable.currentCode = code;
      changeSize([=](FrameSize& size) { size.enter(SizeField::resolution, quality->resolution); });
    } else if (std::ranges::count(shown_.filterTable.entries, code, &MarldItemEntry::code) != 0) {
      shown_.filterTable.currentCode = code;
      chooseFilterMode(workbench_,
                       filtersFor(workbench_.session().device()).at(std::size_t(code - firstFilterCode)));
    }
  }

  MainWorkbench& workbench_;
  const PaletteLinks& palette_;
  QWidget& window_;
  bool isInUse_ = false;  ///< It has taken the palette's place.
  bool isOpen_ = false;
  QPoint place_;
  std::vector<QPointer<QDockWidget>> panels_;  ///< that it has hidden
  int roomOfPalette_ = 0;
  MarldSettingsBlock shown_;
  QTimer following_;
};

}  // namespace

void wireCompactWindow(MainWorkbench& workbench, const PaletteLinks& palette) {
  if (qtLibrary().createMARLD && qtLibrary().initMARLD && qtLibrary().signalToMARLD) {
    new CompactWindow(workbench, palette);
  } else if (workbench.preferences().Internal_IsInMARLDMode) {
    workbench.editPreferences(
        [](PreferencesRecord& preferences) { preferences.Internal_IsInMARLDMode = false; });
  }
}
