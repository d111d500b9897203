#include "session/ui/about.h"

#include <QApplication>
#include <QDate>
#include <QElapsedTimer>
#include <QPainter>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <algorithm>

#include "platform/string_table.h"
#include "session/product_info_reminder.h"
#include "session/ui/splash_picture.h"
#include "settings/stores/string_list_record.h"
#include "widgets/dialog.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/hints.h"

namespace {

enum AboutItem {
  creditsButton = 1006,
  creditsRoll = 1015,
  nameItem = 1016,
  pictureItem = 1231,
  updateButton = 1354,
  versionItem = 1356,
  productInfoButton = 1357,
  closeButton = 1441,
  reminderNote = 1442,
  updateOffer = 1443,
  toolsOffer = 1445,
  headingItem = 10,
  updateText = 11,
  toolsText = 12,
  splashStatus = 13
};
constexpr int aboutTips = 7053;
constexpr char splashName[] = "Brightlane splash";

Node versionLabel() {
  return label(versionItem, fillText(Text::versionLine, {getPluginFileVersion()}));
}

/// No event loop runs while the program starts, and a window is painted only after the screen has answered.
void waitUntilPainted(const QWidget& window) {
  for (const QDeadlineTimer patience(300); !window.windowHandle()->isExposed() && !patience.hasExpired();) {
    QThread::msleep(2);
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
  }
  QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

/// A click beside its buttons ends it too.
class GlanceDialog : public CblDialog {
 public:
  using CblDialog::CblDialog;

 private:
  void mouseReleaseEvent(QMouseEvent*) override { endDialog(0); }
  void onCommand(int id) override {
    if (id == creditsButton || id == updateButton || id == productInfoButton) return endDialog(id);
    CblDialog::onCommand(id);
  }
};

/// The lines rise through the area and begin again; those with a "+" are headings.
void paintCredits(QPainter& painter, QSize size, const std::vector<std::string>& lines, qint64 milliseconds) {
  constexpr int millisecondsPerPoint = 20;
  const int pitch = painter.fontMetrics().height() + 1, way = size.height() + pitch * int(lines.size());
  int top = size.height() - int(milliseconds / millisecondsPerPoint % way);
  QFont font = painter.font();
  painter.setPen(QApplication::palette().windowText().color());
  for (const std::string& line : lines) {
    font.setBold(line.starts_with('+'));
    painter.setFont(font);
    painter.drawText(QRect(0, top, size.width(), pitch), Qt::AlignCenter,
                     QString::fromStdString(line.substr(font.bold() ? 1 : 0)));
    top += pitch;
  }
}

void showCredits(QWidget* owner) {
  QElapsedTimer shown;
  shown.start();
  const auto paint = [&shown, lines = loadStringListFromStringTable(Text::credits)](QPainter& painter,
                                                                                    QSize size) {
    paintCredits(painter, size, lines, shown.elapsed());
  };
  GlanceDialog dialog(
      owner, "Credits",
      column({headline(nameItem, getPluginVersionText()), separator(), canvas(creditsRoll, {360, 240}, paint),
              separator(), row({versionLabel(), space(), defaultButton(1, "OK")})}));
  QTimer roll;
  QObject::connect(&roll, &QTimer::timeout, dialog.findItem(creditsRoll), qOverload<>(&QWidget::update));
  roll.start(20);
  dialog.runModal();
}

bool hasOffers(const InternetCommands& internet) {
  return internet.openWebUpdate || internet.openToolsPage;
}

class ProductInfoDialog : public CblDialog {
 public:
  ProductInfoDialog(QWidget* owner, const InternetCommands& internet, bool isReminder)
      : CblDialog(
            owner, "Produkt Info",
            column(
                {headline(headingItem, stringText(Text::offersHeading)),
                 row({message(updateText, stringText(Text::updateOffer)), button(updateOffer, "WEB Update")}),
                 row({message(toolsText, stringText(Text::toolsOffer)), button(toolsOffer, "Ansehen")}),
                 label(reminderNote, fillText(Text::offersReminder, {"1"})),
                 row({label(getPluginVersionText()), space(), defaultButton(closeButton, "Schließen")})})),
        internet_(internet) {
    showRow(*this, updateOffer, bool(internet.openWebUpdate));
    showRow(*this, toolsOffer, bool(internet.openToolsPage));
    showDlgItem(*this, reminderNote, isReminder);
  }

 private:
  void onCommand(int id) override {
    if (id == updateOffer) return internet_.openWebUpdate();
    if (id == toolsOffer) return internet_.openToolsPage();
    CblDialog::onCommand(id == closeButton ? 1 : id);
  }

  const InternetCommands& internet_;
};

}  // namespace

std::string getPluginFileVersion() {
  return BL_VERSION;
}

std::string getPluginVersionText() {
  return "Brightlane KST Studio v" + getPluginFileVersion();
}

void showSplash() {
  closeSplash();
  auto* splash = new CblDialog(
      nullptr, "Brightlane",
      column({control<SplashPicture>(pictureItem),
              row({label(splashStatus, stringText(Text::initializing)), space(), versionLabel()})}));
  splash->setObjectName(splashName);
  splash->setWindowFlags(Qt::SplashScreen);
  splash->show();
  setProgressLine([splash](const std::string& text) { setDlgItemText(*splash, splashStatus, text); });
  waitUntilPainted(*splash);
}

void closeSplash() {
  const QWidgetList windows = QApplication::topLevelWidgets();
  const auto splash = std::ranges::find(windows, QString(splashName), &QWidget::objectName);
  if (splash == windows.end()) return;
  setProgressLine({});
  delete *splash;
}

void showAbout(QWidget* owner, bool offersCredits, const InternetCommands& internet) {
  closeSplash();
  GlanceDialog dialog(owner, getPluginVersionText(),
                      column({control<SplashPicture>(pictureItem),
                              row({versionLabel(), space(), button(updateButton, "WEB Update"),
                                   button(productInfoButton, "Produkt Info"),
                                   button(creditsButton, "Credits"), defaultButton(1, "OK")})}));
  registerDialogToolTips(dialog, aboutTips);
  showDlgItem(dialog, creditsButton, offersCredits);
  showDlgItem(dialog, updateButton, bool(internet.openWebUpdate));
  showDlgItem(dialog, productInfoButton, hasOffers(internet));
  const int choice = dialog.runModal();
  if (choice == creditsButton) showCredits(owner);
  if (choice == updateButton) internet.openWebUpdate();
  if (choice == productInfoButton) ProductInfoDialog(owner, internet, false).runModal();
}

void showProductInfoIfDue(QWidget* owner, TaggedRecordFile& appStore, const InternetCommands& internet) {
  const std::chrono::year_month_day today{
      std::chrono::sys_days(std::chrono::days(QDate(1970, 1, 1).daysTo(QDate::currentDate())))};
  if (!hasOffers(internet) || !isProductInfoDue(appStore, today)) return;
  ProductInfoDialog(owner, internet, true).runModal();
  setProductInfoReminder(appStore, today);
}
