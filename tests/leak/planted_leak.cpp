// Leaks in a slot, so that a test can see whether the checks still find that.

#include <QApplication>
#include <QTimer>

static char* volatile lost = nullptr;

int main(int argc, char** argv) {
  const QApplication application(argc, argv);
  QTimer timer;
  timer.callOnTimeout([rounds = 0]() mutable {
    lost = new char[10'000];
    if (++rounds == 5) QApplication::quit();
  });
  timer.start(0);
  return QApplication::exec();
}
