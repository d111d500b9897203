/*
 * Opens alerts, notices, a text entry, links and progress displays with sample texts. Most
 * exhibits block until they are closed; the progress and status exhibits end by themselves, so
 * their durations have to match the time at which the gallery takes its picture.
 */
#include <QCoreApplication>
#include <QThread>

#include "tests/gallery/exhibits.h"
#include "widgets/controls/hyperlink.h"
#include "widgets/controls/text_entry.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"
#include "widgets/standard/progress_window.h"

static void askToReplace() {
  showAlertDialog(nullptr, AlertIcon::question, "Die Datei \"Küste im Nebel.tif\" ist bereits vorhanden.",
                  "Möchten Sie sie ersetzen? Die vorhandene Datei geht dabei verloren.",
                  AlertButtons::cancelReplace);
}

static void openNotice() {
  // A local variable makes the notice start as unseen each time.
  bool seen = false;
  showNotice(nullptr,
             "Bitte beachten Sie, dass 12-bit Jpeg Dateien nicht von allen Bildverarbeitungsprogrammen "
             "geöffnet werden "
             "können.",
             seen, {.canCancel = true});
}

static void openBatchEnd() {
  bool playSound = true;
  showBatchEndNotice(nullptr, playSound);
}

static void openTextEntry() {
  CblDialog album(nullptr, "Album", canvas(1, {300, 200}, [](QPainter&, QSize) {}));
  // The entry is placed on the empty canvas before the dialog runs. Its rectangle reaches to 240
  // and 146, inside the 300 x 200, and the function accepts whatever text is entered.
  showTextEntry(album, {60, 80, 180, 66}, "Küste, früher Morgen", [](const std::string&) { return true; });
  album.runModal();
}

static void openHelpLinks() {
  CblHelpLinkDialog(
      nullptr, "Hilfe",
      {"Die PDF wurde nicht auf Ihrem Computer gefunden. Sie finden sie hier:", "https://example.com/pdf/"},
      {"Weitere Anleitungen:", "https://example.com/"})
      .runModal();
}

static void work(Progress& progress) {
  QImage picture(300, 200, QImage::Format_RGB32);
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x)
      picture.setPixel(x, y, qRgb(80 + y / 2, 110 + y / 3, 170 - y / 3));
  }
  showProgressPicture(picture);
  // A hundred steps of 30 milliseconds take at least three seconds. The picture is taken after 1.5
  // seconds, when the bar is at most about half full. The loop ends early once update() returns
  // true.
  for (int done = 0; done < 100 && !progress.update(done, 100, 2, 5); ++done) QThread::msleep(30);
}

std::vector<Exhibit> standardExhibits() {
  return {
      {"alert", [] { showAlertDialog(nullptr, AlertIcon::stop, "Die Datei konnte nicht geöffnet werden."); }},
      {"question", askToReplace},
      {"notice", openNotice},
      {"news", [] { showZoomFunctionsNotice(nullptr); }},
      {"batch-end", openBatchEnd},
      {"text-entry", openTextEntry},
      {"help-links", openHelpLinks},
      {"progress", [] { runWithProgress(nullptr, {.message = "Bild schreiben...", .prefix = "CMYK"}, work); },
       1500},
      {"status", [] {
         StatusMessage status(nullptr, "Warten auf Hintergrundprozess...");
         // The gallery's timer runs for 100 milliseconds, so it is due after this pause and fires
         // in processEvents(). The message disappears at the end of the block.
         QThread::msleep(200);
         QCoreApplication::processEvents();
       }}};
}
