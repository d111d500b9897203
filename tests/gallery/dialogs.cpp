/*
 * Opens dialogs with German sample data so that their layout can be looked at: one for sharpening,
 * one for a tone curve and one whose four tabs hold a mixture of controls. The functions that
 * return a Node only describe contents. The open functions hand such a description to a CblDialog,
 * set sample values by item number and then call runModal(), which returns once the dialog is
 * closed. dialogExhibits() pairs them with the names that the gallery gives to its pictures.
 */
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QProgressBar>
#include <QTabWidget>

#include "tests/gallery/exhibits.h"
#include "widgets/dialog_items.h"

namespace {
// Numbers by which a control is found again in its dialog. Counting on from 10 takes the named
// controls up to 63, clear of the two blocks that loops count through: 100 to 106 for the points
// of the curve and 200 to 208 for the cells of the color table. A new control before firstPoint
// must stay below 100. Two dialogs share presets and reset, which works because each lookup names
// its dialog as well.
enum Item {
  screen = 10,
  screenNumber,
  screenUnit,
  adaption,
  sensitivity,
  keepEdges,
  keepText,
  useMask,
  strength,
  strengthNumber,
  threshold,
  thresholdNumber,
  oversharpen,
  oversharpenNumber,
  upTo,
  upToNumber,
  matrix,
  presets,
  reset,
  zoomIn,
  zoomOut,
  film,
  curve,
  midtones,
  contrast,
  highlights,
  shadows,
  pages,
  reflective,
  transparent,
  feeder,
  finePrescan,
  showAfterScan,
  filmOnly,
  profile,
  frameName,
  indexNumber,
  indexSpin,
  entries,
  folders,
  removeEntry,
  renameEntry,
  layers,
  longSide,
  sideNumber,
  sideUnit,
  fixedResolution,
  resolutionNumber,
  resolutionUnit,
  news,
  newsText,
  guide,
  remark,
  progress,
  firstPoint = 100,
  firstCell = 200
};
}

static Node sharpenDialog() {
  return column({
      group("Parameter für Entrasterung",
            {row({label("Raster:"),
                  combo(screen, {"<Benutzerdefiniert>", "Tageszeitung (85 lpi)", "Magazin (133 lpi)"}),
                  number(screenNumber, 10, 400), label(screenUnit, "lpi")}),
             row({label("Adaption:"), slider(adaption, 1, 100)}),         //
             row({label("Sensitivität:"), slider(sensitivity, 1, 100)}),  //
             row({check(keepEdges, "Kanten erhalten"), check(keepText, "Text erhalten"), space()})}),
      check(useMask, "Benutze Unschärfemaske"),
      group(
          "Parameter für Unschärfemaske",
          {row({label("Stärke:"), slider(strength, 0, 500), number(strengthNumber), label("%")}),
           row({label("Schwellwert:"), slider(threshold, 0, 100),
                number(thresholdNumber, decimalScale(0, 10, 1)), label("% K")}),
           row({label("Überschärfen:"), slider(oversharpen, 0, 100), number(oversharpenNumber)}),
           row({label("Schärfe bis:"), slider(upTo, 0, 100), number(upToNumber), label("%")}),
           row({label("Matrix:"), combo(matrix, {"3 x 3 Pixel", "5 x 5 Pixel", "7 x 7 Pixel"})}),
           row({label("Presets:"), combo(presets, {"<Benutzerdefiniert>", "Scan, wenig", "Scan, normal"})})}),
      row({button(reset, "Reset"), space(), button(cancelCommand, "Abbrechen"),
           defaultButton(okCommand, "OK")}),
  });
}

// Sample values are set after the dialog is built, since the controls must exist, and before
// runModal(), which returns too late for that. They have to fit the ranges given in
// sharpenDialog(): 150 lies within 0 to 500, 25 and 80 within 0 to 100.
static void openSharpenDialog() {
  CblDialog dialog(nullptr, "Unschärfemaske", sharpenDialog());
  setSliderPos(dialog, strength, 150);
  setSliderPos(dialog, threshold, 25);
  setSliderPos(dialog, upTo, 80);
  setItemCheck(dialog, useMask, true);
  dialog.runModal();
}

// Paints the canvas of the gradation dialog at whatever size it is given. The colors come from the
// application's palette, so the drawing follows the look in use.
static void paintCurve(QPainter& painter, QSize size) {
  QPalette palette = QGuiApplication::palette();
  painter.fillRect(QRect({}, size), palette.base());
  painter.setPen(palette.color(QPalette::Mid));
  // Three lines each way divide the area into quarters. Multiplying before dividing keeps the
  // rounding small: a width of 276 gives 69, 138 and 207.
  for (int i = 1; i < 4; ++i) {
    painter.drawLine(size.width() * i / 4, 0, size.width() * i / 4, size.height());
    painter.drawLine(0, size.height() * i / 4, size.width(), size.height() * i / 4);
  }
  // Vertical coordinates grow downwards, so the curve runs from black at the bottom left to white
  // at the top right. The control points are fractions of the size and scale along with it.
  QPainterPath curve({0, static_cast<double>(size.height())});
  curve.cubicTo(size.width() * 0.4, size.height() * 0.75, size.width() * 0.5, size.height() * 0.1,
                size.width(), 0);
  painter.setPen(QPen(palette.text(), 1.5));
  painter.drawPath(curve);
}

// The seven point fields are made in a loop and passed on as one row. The fields beside the
// sliders get no item number, so they can't be addressed the way the points can.
static Node gradationDialog() {
  Nodes points;
  for (int id = firstPoint; id < firstPoint + 7; ++id) points.push_back(number(id, 0, 255));
  return column({
      row({combo(presets, {"<Benutzerdefiniert>", "Kontrast, weich"}), space(),
           toolButton(zoomIn, "zoom-in").small(), toolButton(zoomOut, "zoom-out").small(),
           toolButton(film, "film").small()}),
      canvas(curve, {276, 256}, paintCurve),
      row(points),
      row({label("Mitten:"), slider(midtones, -20, 20), number()}),
      row({label("Kontrast:"), slider(contrast, -50, 50), number()}),
      row({label("Lichter:"), slider(highlights, -50, 50), number()}),
      row({label("Tiefen:"), slider(shadows, -50, 50), number()}),
      row({button(reset, "Reset"), space(), button(cancelCommand, "Abbrechen"),
           defaultButton(okCommand, "OK")}),
  });
}

static void openGradationDialog() {
  CblDialog dialog(nullptr, "Gradation", gradationDialog());
  // Spreads the points evenly over 0 to 255, giving 0, 42, 85, 127, 170, 212 and 255. Dividing 255
  // by 6 first would end at 252. The count of 7 must match the loop in gradationDialog().
  for (int i = 0; i < 7; ++i) setDlgItemInt(dialog, firstPoint + i, i * 255 / 6);
  dialog.runModal();
}

// Builds a table of three by three numbers below a row of headings. The space at the start of the
// heading row stands above the column of line labels.
static Node colorTable() {
  Nodes rows = {row({space(), label("Rot"), label("Grün"), label("Blau")})};
  for (int line = 0; const char* color : {"Rot:", "Grün:", "Blau:"}) {
    // Each line takes three numbers in a row: 200 to 202, then 203 to 205, then 206 to 208. The
    // counter moves on here, once for each line.
    int id = firstCell + 3 * line++;
    rows.push_back(
        row({label(color), number(id, -200, 200), number(id + 1, -200, 200), number(id + 2, -200, 200)}));
  }
  return table(rows);
}

static Node allControls() {
  return column({tabs(
      pages,
      {page("Auswahl",
            {group("Original", {radio(reflective, "Aufsicht"), radio(transparent, "Durchsicht"),
                                radio(feeder, "Dokumenteneinzug")}),
             group("Optionen", {check(finePrescan, "Hochaufgelöster Prescan"),
                                check(showAfterScan, "Bild nach Scan anzeigen"),
                                check(filmOnly, "Nur für Filmvorlagen")}),
             row({label("Profil:"), editableCombo(profile, {"Reprokamera, Tageslicht", "Größe: mittel"})}),
             row({label("Name:"), edit(frameName, "Rahmen 1")}),
             row({label("Bildindex:"), number(indexNumber), spin(indexSpin, 1, 36)})}),
       page("Listen", {row({column({label("Einträge:"),
                                    list(entries, {"Überlappend", "Größe", "Maßstab", "Auflösung"})}),
                            column({label("Ordner:"), list(folders, {"Reise", "Hafen"})})}),
                       row({button(removeEntry, "Löschen"), button(renameEntry, "Umbenennen..."), space()})}),
       page("Werte",
            {tabBar(layers, {"Layer 1", "Layer 2"}), row({colorTable(), space()}),
             group("Größe", {row({radio(longSide, "lange Seite"), number(sideNumber, 0.1, 999.9, 1),
                                  unitButton(sideUnit, "cm")}),
                             row({radio(fixedResolution, "feste Auflösung"),
                                  number(resolutionNumber, 10, 1200), unitButton(resolutionUnit, "dpi")})})}),
       page("Texte",
            {headline(news, "Neue Zoom-Funktionen vorhanden!"),
             paragraph(newsText,
                       "Sie können den Preview jetzt stufenweise vergrößern und verkleinern. Den Zoom-Faktor "
                       "wählen Sie über den Zoom-Knopf im Hauptfenster oder mit dem Mausrad."),
             link(guide, "Anleitung öffnen", "https://example.com"),
             multilineEdit(remark, "Bemerkung zum Bild"), progressBar(progress)})})});
}

// Opens the dialog with the tab of the given index in front: 0 for choices, 1 for lists, 2 for
// values and 3 for texts, in the order of the pages in allControls(). The states below are set on
// controls of several pages, whichever one is shown, so that a ticked, a disabled and a partly
// filled control can be seen.
static void openControls(int page) {
  CblDialog dialog(nullptr, "Bedienelemente", allControls());
  item<QTabWidget>(dialog, pages)->setCurrentIndex(page);
  setItemCheck(dialog, reflective, true);
  setItemCheck(dialog, showAfterScan, true);
  enableDlgItem(dialog, filmOnly, false);
  item<QProgressBar>(dialog, progress)->setValue(40);
  dialog.runModal();
}

// An exhibit is opened without arguments, so small lambdas supply the page index. Inserting a page
// into allControls() shifts the indexes after it and must be followed here.
std::vector<Exhibit> dialogExhibits() {
  return {{"sharpen", openSharpenDialog},       {"gradation", openGradationDialog},
          {"choices", [] { openControls(0); }}, {"lists", [] { openControls(1); }},
          {"values", [] { openControls(2); }},  {"texts", [] { openControls(3); }}};
}
