// The goals of printing, of texts on the page and of proofs. Pages go into the file that the print server
// would get.

#include <QApplication>
#include <QKeyEvent>
#include <thread>

#include "bench/goal.h"
#include "bench/scan_picture.h"
#include "colormanagement/profiles/test_profiles.h"
#include "imaging/bitmap_rows.h"
#include "pipeline/preview/soft_proof.h"
#include "platform/files/files.h"
#include "print/job/contact_sheet.h"
#include "print/job/page_writer.h"
#include "print/job/picture_rows.h"
#include "print/proof/cmyk_files.h"
#include "print/text/picture_metadata.h"
#include "print/ui/text/text_editor.h"

namespace {

// Sets the speed of our printing against plain Qt and vips tools. main writes one scan, then runs
// the groups in an order that matters: the contact sheet reads that scan and leaves JPEG copies,
// whose names the captions use again. measureFullPage prints the scan once and passes this plain
// time on as the divisor for the proofs. Most print timings go through printMilliseconds, which
// writes the whole document to print.pdf in the home folder.
constexpr int printResolution = 360;

/// An A3 sheet in landscape, which the scan fills.
const PrinterSetup printer{.queue = {.name = "bench", .defaultResolution = printResolution},
                           .sheet = {"A3", "A3", 297, 420},
                           .isLandscape = true};

PictureOrders plainOrders() {
  return plainPictureOrders({.colors = {.workingProfile = standardProfilePath(StandardProfile::adobeRgb)}},
                            {});
}

// The writer keeps to a strict order: all pages first, then finish. It is given the address of the
// setup, so the setup has to live until this returns.
void writeForPrinter(const PrintDocument& document, const PrinterSetup& setup, const std::string& path,
                     Progress& progress) {
  PageWriter writer(path, document.title, &setup, progress);
  document.writePages(writer, progress);
  writer.finish();
}

// A caller's document is built before the call, as an argument, so the time covers writing alone.
// Every run uses the same file name.
double printMilliseconds(const PrintDocument& document, const GoalHome& home,
                         const PrinterSetup& setup = printer) {
  Progress progress;
  return millisecondsOf([&] { writeForPrinter(document, setup, home.at("print.pdf"), progress); });
}

// Gives the time of a bare QPdfWriter for the same pixels. Reading, scaling and colour conversion
// are done before the clock starts, which leaves the file's encoding as the yardstick.
double pdfWriterAlone(const PrintJob& job, const GoalHome& home) {
  const PageElement& element = job.pages.front().elements.front();
  const VisiblePart part = visiblePartOf(*element.picture, element.frame);
  // Pixels per millimetre: 360 / 25.4 is about 14.17, so a width of 420 mm becomes about 5953
  // pixels.
  constexpr double scale = printResolution / millimetresPerInch;
  Progress progress;
  PictureRows source = preparePictureRows(job.orderFor(element.picture->path, progress), part.fractions(),
                                          part.width * scale, part.height * scale, {}, progress);
  const Bitmap pixels =
      bitmapOfRows(*DeviceColors(job.colors.printerProfile).convert(std::move(source.rows), source.profile));
  const QImage image = QImage(pixels.data(), pixels.width(), pixels.height(), QImage::Format_RGBX8888)
                           .convertToFormat(QImage::Format_RGB32);
  // The painter is declared after the writer and so destroyed first, which ends the PDF while the
  // clock still runs.
  return millisecondsOf([&] {
    QPdfWriter pdf(QString::fromStdString(home.at("alone.pdf")));
    QPainter painter(&pdf);
    // Without this hint Qt may store the picture as lossy JPEG, and the comparison would be with
    // other work.
    painter.setRenderHint(QPainter::LosslessImageRendering);
    painter.drawImage(0, 0, image);
  });
}

void measureCancel(const PrintJob& job, const GoalHome& home) {
  Progress progress;
  // Progress is declared before the thread and so outlives it. The requirement also fails if the
  // job ends before the cancel comes.
  std::jthread work([&] {
    require(attempt([&] {
              writeForPrinter(documentOf(job), printer, home.at("print.pdf"), progress);
            }).isCancelled(),
            "cancel");
  });
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  // The join belongs to the measured time: it counts until the thread has really ended, not just
  // until the wish is noted.
  goal("a cancel ends the job", millisecondsOf([&] { progress.cancel(), work.join(); }), 1000, "ms");
}

// The job comes by value, because the proof is set on it here and the caller's job must stay
// plain.
void measureProof(PrintJob job, double plain, const GoalHome& home) {
  job.proof = {{.isActive = true, .outputFolder = home.at("")},
               std::make_shared<MediaWedge>(MediaWedge{"wedge", Image<std::uint8_t>(200, 2000, 4), 170, 17}),
               inkProfile()};
  goal("A3 proof / plain print", printMilliseconds(documentOf(job), home) / plain, 1.3, "x");
  goal("A3 proof with CMYK files / plain print",
       printMilliseconds(documentOf(job, std::make_shared<CmykFiles>(job.proof)), home) / plain, 1.6, "x");
  Progress progress;
  // The order is made ahead, so that the time below holds just the building of the table.
  const RunOrder order = job.orderFor(home.at("scan.tif"), progress);
  goal("the preview's table of a proof", millisecondsOf([&] {
         require(SoftProof(order, {.press = job.proof.reference}).problem().empty(), "table");
       }),
       300, "ms");
}

void measureFullPage(const GoalHome& home) {
  // The picture is 445.5 x 297 mm, the 3:2 of the scan, on a frame of 420 x 297. The 25.5 mm too
  // many are split, 12.75 on each side.
  const PageElement picture{{0, 0, 420, 297}, 0, PagePicture{home.at("scan.tif"), {-12.75, 0, 445.5, 297}}};
  const PrintJob job{.pages = {{printer.paper(), {picture}}},
                     .orderFor = plainOrders(),
                     .colors = {rgbProfile(cmsBuildGamma(nullptr, 1.8))}};
  double plain = 0;
  // One print serves two figures: its memory is measured around it, and its time stays in `plain`
  // for the ratios below.
  goal("memory of an A3 page", addedMegabytes([&] { plain = printMilliseconds(documentOf(job), home); }), 200,
       "MB");
  showFigure("A3 page", plain, "ms");
  goal("A3 page / QPdfWriter alone", plain / pdfWriterAlone(job, home), 1.2, "x");
  measureCancel(job, home);
  measureProof(job, plain, home);
}

void measureContactSheet(const GoalHome& home) {
  // vips takes the bracket as an option for saving, so the file itself is called first.jpg.
  runShell("vips copy " + home.at("scan.tif") + " " + home.at("first.jpg[Q=90]"));
  ContactSheet sheet{"bench", {}, plainOrders(), ThumbnailService({})};
  for (int number = 0; number < 30; ++number) {
    sheet.pictures.push_back({home.at("picture" + std::to_string(number) + ".jpg")});
    require(copyFileWithProgress(home.at("first.jpg"), sheet.pictures.back().path), "copy");
  }
  const PrinterSetup a4{.queue = printer.queue};
  const double ours = printMilliseconds(contactSheetOf(sheet, a4.paper()), home, a4);
  showFigure("contact sheet of 30", ours, "ms");
  // The pattern finds the 30 copies but not first.jpg. The results begin with "small-" and so
  // don't match it either.
  goal("contact sheet / vipsthumbnail",
       ours / shellMilliseconds("vipsthumbnail -s 425 -o small-%s.jpg " + home.at("picture*.jpg"), 1), 0.5,
       "x");
}

void measureCaptions(const GoalHome& home) {
  Page page;
  MetadataCache metadata;
  for (int place = 0; place < 100; ++place) {
    // Ten columns and ten rows in millimetres. Place 37 has column 7 and row 3, so x = 5 + 140 =
    // 145 and y = 5 + 84 = 89; the division must stay one of integers.
    const DoubleRect frame{5 + place % 10 * 20.0, 5 + place / 10 * 28.0, 18, 12};
    const std::string path = home.at("picture" + std::to_string(place) + ".jpg");
    page.elements.push_back({frame, 0, PagePicture{path, frame}, {}, {"<%fileName> <%iso> <%iCopyright>"}});
    // Asks for the metadata before the clock starts.
    metadata.of(path);
  }
  PagePainter pagePainter({.placeholder = std::bind_front(&MetadataCache::valueOf, &metadata)});
  QImage screen(1190, 1680, QImage::Format_RGB32);
  const auto paint = [&] {
    QPainter painter(&screen);
    painter.scale(5.66, 5.66);
    pagePainter.paint(painter, page);
  };
  // This must be the first paint of this painter, since the next goal repeats the same page with
  // it.
  goal("100 new captions", millisecondsOf(paint), 200, "ms");
  goal("100 captions drawn again (half of a drag's step)", bestMilliseconds(paint, 10), 8, "ms");
}

void measureTyping() {
  // Words of 2 to 8 equal letters, chosen by the length so far: "aa ddddd jjjj" and so on. The
  // text ends with a space.
  std::string words;
  while (words.size() < 8000) words += std::string(words.size() % 7 + 2, char('a' + words.size() % 26)) + " ";
  QWidget page;
  page.resize(1190, 1680);
  TextEditor editor(&page, richTextOfPlain(words, {}, TextAlignment::left));
  editor.setLineLength(190);
  editor.place({50, 50, 190 * 5.66, 1500});
  page.show();
  editor.setFocus();
  // Lets the showing and first painting pass before a key is timed.
  QApplication::processEvents();
  const auto type = [&] {
    QKeyEvent key(QEvent::KeyPress, Qt::Key_X, {}, "x");
    QApplication::sendEvent(&editor, &key);
    // Several rounds, so that events posted while others are handled get their turn within the
    // measured time.
    for (int round = 0; round < 3; ++round) QApplication::processEvents();
  };
  goal("a key in 8,000 characters", bestMilliseconds(type, 10), 16, "ms");
  // Ten timed runs type one x each. As the words end with a space, ten in a row can come from the
  // keys alone.
  require(plainTextOf(editor.text()).ends_with("xxxxxxxxxx"), "typing");
}

}  // namespace

int main(int argc, char** argv) {
  const GoalHome home;
  // Has to come before QApplication, which reads it. The 0 keeps a platform that the caller has
  // set.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const QApplication application(argc, argv);
  writeScanPicture(home.at("scan.tif"));
  measureFullPage(home);
  measureContactSheet(home);
  measureCaptions(home);
  measureTyping();
  return goalsResult();
}
