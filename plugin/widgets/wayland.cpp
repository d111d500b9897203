#include "widgets/wayland.h"

#include <QApplication>
#include <QWidget>

namespace {

class PopupKeeper : public QObject {
 public:
  explicit PopupKeeper(QApplication& application) : QObject(&application) {
    application.installEventFilter(this);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    auto* popup = event->type() == QEvent::Show ? qobject_cast<QWidget*>(watched) : nullptr;
    if (!popup || popup->windowType() != Qt::Popup || !popup->parentWidget()) return false;
    const QWidget& owner = *popup->parentWidget()->window();
    const int overhang = popup->geometry().bottom() - owner.geometry().bottom();
    if (owner.windowType() != Qt::Popup && overhang > 0 && popup->height() <= owner.height())
      popup->move(popup->x(), popup->y() - overhang);
    return false;
  }
};

}  // namespace

bool knowsWindowPlaces() {
  return !QApplication::platformName().startsWith("wayland");
}

void keepPopupsInsideWindows(QApplication& application) {
  new PopupKeeper(application);
}
