#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QProgressBar>
#include <QTabWidget>

#include "tests/gallery/exhibits.h"
#include "widgets/dialog_items.h"

static Node sharpenDialog() {
  NumberScale tenths{.minimum = 0,
                     .maximum = 10,
                     .decimals = 1,
                     .numberFromSlider = [](int position) { return position / 10.0; },
                     .sliderFromNumber = [](double number) { return static_cast<int>(number * 10); }};
  return column({
      group("Parameter für Entrasterung",
            {row({label("Raster:"),
                  combo(1205, {"<Benutzerdefiniert>", "Tageszeitung (85 lpi)", "Magazin (133 lpi)"}),
                  number(1208, 10, 400), label(1490, "lpi")}),
             row({label("Adaption:"), slider(1517, 1, 100)}),      //
             row({label("Sensitivität:"), slider(1522, 1, 100)}),  //
             row({check(1214, "Kanten erhalten"), check(1215, "Text erhalten"), space()})}),
      check(1486, "Benutze Unschärfemaske"),
      group("Parameter für Unschärfemaske",
            {row({label("Stärke:"), slider(1509, 0, 500), number(1207), label("%")}),
             row({label("Schwellwert:"), slider(1510, 0, 100), number(1037, tenths), label("% K")}),
             row({label("Überschärfen:"), slider(1516, 0, 100), number(1042)}),
             row({label("Schärfe bis:"), slider(1511, 0, 100), number(1038), label("%")}),
             row({label("Matrix:"), combo(1204, {"3 x 3 Pixel", "5 x 5 Pixel", "7 x 7 Pixel"})}),
             row({label("Presets:"), combo(1030, {"<Benutzerdefiniert>", "Scan, wenig", "Scan, normal"})})}),
      row({button(3, "Reset"), space(), button(2, "Abbruch"), defaultButton(1, "OK")}),
  });
}

static void openSharpenDialog() {
  CblDialog dialog(nullptr, "Unschärfemaske", sharpenDialog());
  setSliderPos(dialog, 1509, 150);
  setSliderPos(dialog, 1510, 25);
  setSliderPos(dialog, 1511, 80);
  setItemCheck(dialog, 1486, true);
  dialog.runModal();
}

static void paintCurve(QPainter& painter, QSize size) {
  QPalette palette = QGuiApplication::palette();
  painter.fillRect(QRect({}, size), palette.base());
  painter.setPen(palette.color(QPalette::Mid));
  for (int i = 1; i < 4; ++i) {
    painter.drawLine(size.width() * i / 4, 0, size.width() * i / 4, size.height());
    painter.drawLine(0, size.height() * i / 4, size.width(), size.height() * i / 4);
  }
  QPainterPath curve({0, static_cast<double>(size.height())});
  curve.cubicTo(size.width() * 0.4, size.height() * 0.75, size.width() * 0.5, size.height() * 0.1,
                size.width(), 0);
  painter.setPen(QPen(palette.text(), 1.5));
  painter.drawPath(curve);
}

static Node gradationDialog() {
  Nodes points;
  for (int id = 1041; id <= 1047; ++id) points.push_back(number(id, 0, 255));
  return column({
      row({combo(1030, {"<Benutzerdefiniert>", "Kontrast, weich"}), space(), toolButton(1078, 398),
           toolButton(1079, 397), toolButton(1362, 495)}),
      canvas(1107, {276, 256}, paintCurve),
      row(points),
      row({label("Mitten:"), slider(1051, -20, 20), number(1039)}),
      row({label("Kontrast:"), slider(1200, -50, 50), number(1036)}),
      row({label("Lichter:"), slider(1050, -50, 50), number(1038)}),
      row({label("Tiefen:"), slider(1052, -50, 50), number(1040)}),
      row({button(1109, "Reset"), space(), button(2, "Abbruch"), defaultButton(1, "OK")}),
  });
}

static void openGradationDialog() {
  CblDialog dialog(nullptr, "Gradation", gradationDialog());
  for (int i = 0; i < 7; ++i) setDlgItemInt(dialog, 1041 + i, i * 255 / 6);
  dialog.runModal();
}

static Node colorTable() {
  Nodes rows = {row({space(), label("Rot"), label("Grün"), label("Blau")})};
  for (int line = 0; const char* color : {"Rot:", "Grün:", "Blau:"}) {
    int id = 60 + 3 * line++;
    rows.push_back(
        row({label(color), number(id, -200, 200), number(id + 1, -200, 200), number(id + 2, -200, 200)}));
  }
  return table(rows);
}

static Node allControls() {
  return column({tabs(
      1265,
      {page("Auswahl",
            {group("Original",
                   {radio(10, "Aufsicht"), radio(11, "Durchsicht"), radio(12, "Dokumenteneinzug")}),
             group("Optionen", {check(13, "Hochaufgelöster Prescan"), check(14, "Bild nach Scan anzeigen"),
                                check(15, "Nur für Filmvorlagen")}),
             row({label("Profil:"), editableCombo(16, {"Reprokamera, Tageslicht", "Größe: mittel"})}),
             row({label("Name:"), edit(17, "Rahmen 1")}),
             row({label("Bildindex:"), number(18), spin(19, 1, 36)})}),
       page("Listen",
            {row({column({label("Einträge:"), list(20, {"Überlappend", "Größe", "Maßstab", "Auflösung"})}),
                  column({label("Ordner:"), tree(21, {"Name", "Bilder"})})}),
             row({button(22, "Löschen"), button(23, "Umbenennen..."), space()})}),
       page("Werte",
            {tabBar(50, {"Layer 1", "Layer 2"}), row({colorTable(), space()}),
             group("Größe",
                   {row({radio(51, "lange Seite"), number(52, 0.1, 999.9, 1), unitButton(53, "cm")}),
                    row({radio(54, "feste Auflösung"), number(55, 10, 1200), unitButton(56, "dpi")})})}),
       page("Texte",
            {headline(40, "Neue Zoom-Funktionen vorhanden!"),
             paragraph(41,
                       "Sie können den Preview jetzt stufenweise vergrößern und verkleinern. Den Zoom-Faktor "
                       "wählen Sie über den Zoom-Knopf im Hauptfenster oder mit dem Mausrad."),
             link(42, "Anleitung öffnen", "https://example.com"), multilineEdit(43, "Bemerkung zum Bild"),
             progressBar(44)})})});
}

static void openControls(int page) {
  CblDialog dialog(nullptr, "Bedienelemente", allControls());
  item<QTabWidget>(dialog, 1265)->setCurrentIndex(page);
  setItemCheck(dialog, 10, true);
  setItemCheck(dialog, 14, true);
  enableDlgItem(dialog, 15, false);
  item<QProgressBar>(dialog, 44)->setValue(40);
  dialog.runModal();
}

std::vector<Exhibit> dialogExhibits() {
  return {{"sharpen", openSharpenDialog},       {"gradation", openGradationDialog},
          {"choices", [] { openControls(0); }}, {"lists", [] { openControls(1); }},
          {"values", [] { openControls(2); }},  {"texts", [] { openControls(3); }}};
}
