#include "mainwindow/palette/control_palette.h"

#include <QBoxLayout>
#include <QContextMenuEvent>
#include <QDockWidget>
#include <QScreen>
#include <QStackedWidget>
#include <QTabBar>

#include "mainwindow/command_button.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/action_buttons.h"
#include "mainwindow/palette/densitometer/densitometer_page.h"
#include "mainwindow/palette/frame_page.h"
#include "mainwindow/palette/general_page.h"
#include "mainwindow/palette/palette_commands.h"
#include "mainwindow/palette/point_pipette_tool.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "session/ui/about.h"
#include "widgets/controls/scroller.h"
#include "widgets/dialog_items.h"
#include "widgets/item_values.h"
#include "widgets/windows/hints.h"

namespace {

enum Item { buttons = 1232, tabRow = 1286, pages = 1287, fold = 1301 };
constexpr int frameTabIndex = 1, densitometerTabIndex = 2;
/// Runs the selective correction, or for a grey frame the conversion to grey.
constexpr int selectiveOrGrey = 10504;

/// Points; on a lower screen there is no room for the densitometer below the palette.
constexpr int roomForTwoPanels = 760;

/// Stored as it stands.
struct PaletteInfo {
  std::uint8_t reserved[2] = {1, 1};
  std::uint8_t isDensitometerTab = 0;
};
constexpr RecordType paletteInfoType{"PalI"};

void addSelectiveOrGrey(MainWorkbench& workbench) {
  CommandRegistry& commands = workbench.commands();
  const auto isGrey = [&] {
    return !isColorFrame(workbench.frame()) && commands.has(command::greyConversion);
  };
  const auto meant = [=] { return isGrey() ? command::greyConversion : command::selectiveColor; };
  commands.add(selectiveOrGrey,
               {.run = [&commands, meant](const CommandCall& call) { commands.run(meant(), call); },
                .needs = Needs::nothing,
                .state = [&commands, meant] { return commands.state(meant()); }});
  // The key of the button names the selective correction.
  commands.addGuard([&commands, isGrey](int id) {
    if (id != command::selectiveColor || !isGrey()) return true;
    commands.post(command::greyConversion);
    return false;
  });
}

Node toolRow(CommandRegistry& commands) {
  return row({commandButton(commands, command::zoomToFrame, "zoom-to-frame"),
              commandButton(commands, command::imageAutomatic, "image-automatic"),
              commandButton(commands, command::histogram, "levels"),
              commandButton(commands, command::gradation, "gradation"),
              commandButton(commands, command::globalColor, "global-colour"),
              control<CommandButton>(command::selectiveColor, &commands, selectiveOrGrey, "selective-colour"),
              pointPipetteButton(commands), commandButton(commands, command::expertDialog, "expert"),
              space()});
}

QWidget* asPage(CblDialog* page) {
  page->setWindowFlags(Qt::Widget);
  page->layout()->setContentsMargins({});
  return page;
}

/// A place for the densitometer.
QWidget* newHolder() {
  auto* holder = new QWidget;
  auto* layout = new QVBoxLayout(holder);
  layout->setContentsMargins({});
  layout->setAlignment(Qt::AlignTop);
  return holder;
}

class ControlPalette : public CblDialog {
 public:
  ControlPalette(MainWorkbench& workbench, const PaletteLinks& links);
  void attach();

 private:
  void onCommand(int id) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

  std::optional<Hint> hintOf(int id) const;
  void showPages(bool areShown);
  void showTitle();
  void placeDensitometer();
  void toggleDensitometerPlace();

  MainWorkbench& workbench_;
  const PaletteLinks& links_;
  PaletteInfo info_;
  QDockWidget* dock_ = nullptr;
  QDockWidget* densitometerDock_ = nullptr;
  QWidget *densitometerTab_ = nullptr, *densitometerPanel_ = nullptr;
  DensitometerPage* densitometer_ = nullptr;
};

ControlPalette::ControlPalette(MainWorkbench& workbench, const PaletteLinks& links)
    : CblDialog(nullptr, {}), workbench_(workbench), links_(links) {
  const GeneralPage::Describe device = [&workbench]() -> auto& {
    return workbench.session().device();
  };
  // Tab goes through the controls in the order in which they come into the window, so the pages come before
  // what stands below them.
  auto* stack = new QStackedWidget;
  stack->addWidget(asPage(new GeneralPage(&workbench, &links, device)));
  stack->addWidget(asPage(new FramePage(&workbench, &links)));
  densitometerTab_ = stack->widget(stack->addWidget(newHolder()));
  setContent(column({
      toolRow(workbench.commands()),
      row({tabBar(tabRow, {stringText(Text::generalTab), stringText(Text::frameTab),
                           stringText(Text::densitometerTab)}),
           space(), stateButton(fold, {"fold-up", "fold-down"}).small()}),
      control<CblScroller>(pages, stack),
      separator(),
      control<ActionButtons>(buttons, &workbench, &links),
      space(),
  }));
  registerDialogToolTips(*this, paletteTips, [this](int id) { return hintOf(id); });

  auto* tabs = item<QTabBar>(*this, tabRow);
  connect(tabs, &QTabBar::currentChanged, stack, &QStackedWidget::setCurrentIndex);
  tabs->setCurrentIndex(frameTabIndex);
}

void ControlPalette::attach() {
  MainWindowShell& shell = workbench_.shell();
  dock_ = shell.addPanel("palette", {}, this);
  showTitle();
  connect(&workbench_.commands(), &CommandRegistry::statesChanged, this, &ControlPalette::showTitle);
  connect(dock_, &QDockWidget::topLevelChanged, this, &ControlPalette::showTitle);

  densitometerPanel_ = newHolder();
  densitometerPanel_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  densitometerDock_ =
      shell.addPanel("densitometer", stringText(Text::densitometerTab), densitometerPanel_, true);
  densitometerDock_->installEventFilter(this);
  densitometer_ = new DensitometerPage(workbench_);
  asPage(densitometer_);

  info_.isDensitometerTab = screen()->availableSize().height() < roomForTwoPanels;
  workbench_.appStore().readRecord(paletteInfoType, firstUserRecordId, info_);
  placeDensitometer();
  workbench_.commands().add(command::toggleDensitometerDock,
                            {[this](const CommandCall&) { toggleDensitometerPlace(); }, Needs::nothing});
}

void ControlPalette::onCommand(int id) {
  if (id == tabRow) setItemNumber(*findItem(fold), 0);
  if (id == tabRow || id == fold) showPages(getItemNumber(*findItem(fold)) == 0);
}

/// A palette that is torn off shrinks to its buttons.
void ControlPalette::showPages(bool areShown) {
  showDlgItem(*this, pages, areShown);
  if (areShown || !dock_->isFloating()) return;
  layout()->activate();
  const int width = dock_->width();
  dock_->adjustSize();
  dock_->resize(width, dock_->height());
}

void ControlPalette::contextMenuEvent(QContextMenuEvent* event) {
  workbench_.commands().showMenu(command::openOrPreview, this, event->globalPos());
}

/// A densitometer that is closed comes back as a tab.
bool ControlPalette::eventFilter(QObject* watched, QEvent* event) {
  if (watched != densitometerDock_) return CblDialog::eventFilter(watched, event);
  if (event->type() == QEvent::Close && !info_.isDensitometerTab) toggleDensitometerPlace();
  return false;
}

std::optional<Hint> ControlPalette::hintOf(int id) const {
  const std::string hint =
      workbench_.commands().state(id == command::selectiveColor ? selectiveOrGrey : id).hint;
  if (!hint.empty()) return Hint{hint};
  if (id == command::selectiveColor && !isColorFrame(workbench_.frame())) {
    return getTableHint(paletteTips, command::greyConversion);
  }
  return {};
}

/// As a tab it leaves room for the titles of its neighbours.
void ControlPalette::showTitle() {
  static const std::string version = " v" + getPluginFileVersion();
  const std::string title = stringText(Text::productName) + (dock_->isFloating() ? version : "");
  dock_->setWindowTitle(
      QString::fromStdString(links_.isEditingJob() ? title + " " + stringText(Text::jobEditor) : title));
}

void ControlPalette::placeDensitometer() {
  auto* tabs = item<QTabBar>(*this, tabRow);
  const bool isTab = info_.isDensitometerTab;
  if (!isTab && tabs->currentIndex() == densitometerTabIndex) tabs->setCurrentIndex(frameTabIndex);
  tabs->setTabVisible(densitometerTabIndex, isTab);
  tabs->updateGeometry();
  (isTab ? densitometerTab_ : densitometerPanel_)->layout()->addWidget(densitometer_);
  densitometer_->show();
  densitometerDock_->setVisible(!isTab);
}

void ControlPalette::toggleDensitometerPlace() {
  info_.isDensitometerTab = !info_.isDensitometerTab;
  workbench_.appStore().writeRecord(paletteInfoType, firstUserRecordId, info_, "Palette Info");
  placeDensitometer();
  if (info_.isDensitometerTab) item<QTabBar>(*this, tabRow)->setCurrentIndex(densitometerTabIndex);
}

/// Commands hold on to the links, and may outlive the palette.
struct OwnedLinks : QObject, PaletteLinks {
  using QObject::QObject;
};

}  // namespace

PaletteLinks& addControlPalette(MainWorkbench& workbench) {
  PaletteLinks& links = *new OwnedLinks(&workbench);
  addResetCommands(workbench);
  addPaletteMenus(workbench, links);
  addPointPipettes(workbench);
  addSelectiveOrGrey(workbench);
  addChangedKeysNotice(workbench);
  (new ControlPalette(workbench, links))->attach();
  return links;
}
