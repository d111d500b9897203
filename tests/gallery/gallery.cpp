/*
 * Collects the exhibits of the other gallery sources and opens them in turn, each one blocking
 * until its window is closed. With a folder given, a timer started beforehand fires while the
 * window is open, saves its picture and closes it, which lets the loop go on. Without a folder,
 * the user closes the windows.
 */
#include <QApplication>
#include <QCommandLineParser>
#include <QDialog>
#include <QDir>
#include <QTimer>
#include <algorithm>
#include <iterator>

#include "tests/gallery/exhibits.h"
#include "widgets/dialog.h"
#include "widgets/look/look.h"

// Shows what the program's windows are made of, one after the other, or writes a picture of each into a
// folder.

static void takePicture(const QString& path) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (!window->isVisible()) continue;
    window->grab().save(path);
    // Closing comes after grabbing and ends the modal call that the main loop is waiting in.
    if (auto* dialog = dynamic_cast<CblDialog*>(window)) dialog->endDialog(0);
    if (auto* chooser = qobject_cast<QDialog*>(window)) chooser->reject();
  }
}

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  QCommandLineParser parser;
  parser.addHelpOption();
  parser.addOptions({{"screenshots", "Write pictures there.", "folder"}});
  parser.process(application);
  applyLook(application);

  std::vector<Exhibit> exhibits = pictureExhibits(parser.positionalArguments().value(0));
  std::ranges::move(dialogExhibits(), std::back_inserter(exhibits));
  std::ranges::move(standardExhibits(), std::back_inserter(exhibits));
  std::ranges::move(paneExhibits(), std::back_inserter(exhibits));

  QString folder = parser.value("screenshots");
  if (!folder.isEmpty()) QDir().mkpath(folder);
  for (const Exhibit& exhibit : exhibits) {
    QString path = folder + "/" + exhibit.name + ".png";
    // The timer has to be set before open(), which blocks. The lambda holds its own copy of the
    // path.
    if (!folder.isEmpty()) QTimer::singleShot(exhibit.settleTime, [=] { takePicture(path); });
    exhibit.open();
  }
}
