/*
 * Tests the smaller parts that dialogs are made of: entries of combo boxes, hints, shortened
 * paths, remembered positions and artwork. `ToolDialog` gives several of them real items to work
 * on, addressed by number. Hint box, positions and palette are shared by the whole program, so a
 * test that changes one can affect those that run after it.
 */
#include <gmock/gmock.h>

#include "platform/string_table.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "widgets/look/artwork.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

static Node toolDialog() {
  return column({row({label("Ordner:"), combo(1042)}), toolButton(1223, "delete"), button(1227, "iKPR")});
}

class ToolDialog : public CblDialog {
 public:
  ToolDialog() : CblDialog(nullptr, "Werkzeuge", toolDialog()) {}
};

TEST(ComboItems, SeparatorsAndDisabledEntriesCantBeChosen) {
  ToolDialog dialog;
  comboAddString(dialog, 1042, "Bilder");
  comboAddSeparator(dialog, 1042);
  comboAddString(dialog, 1042, "Favoriten löschen...");
  // Entries count from 1 and the separator is one of them: "Bilder" is 1, the separator 2, the
  // disabled entry 3 and "Alben" 4. One press of Down from 1 must therefore land on 4.
  comboSetItemStyle(dialog, 1042, 3, {.disabled = true, .italic = true, .indent = 2});
  comboAddString(dialog, 1042, "Alben");
  comboSetSelection(dialog, 1042, 1);
  QTest::keyClick(item<QWidget>(dialog, 1042), Qt::Key_Down);
  EXPECT_EQ(comboGetSelection(dialog, 1042), 4);
}

TEST(Hints, ComeFromTheTableUnlessTheStateWantsOthers) {
  ToolDialog dialog;
  bool isFilm = false;
  // The rule holds `isFilm` by reference and is asked anew each time, so the change further down
  // takes effect without registering again.
  registerDialogToolTips(dialog, 110, [&](int id) -> std::optional<Hint> {
    if (id == 1227 && isFilm) return Hint{stringText(Text::infraredDialogTip), true};
    return {};
  });
  EXPECT_EQ(getHintText(dialog, 1223).text, "Aktuellen Rahmen löschen");
  EXPECT_EQ(getHintText(dialog, 1227).text, stringText(Text::dustDialogTip));
  // The combo box has no row in the table, which gives an empty hint.
  EXPECT_EQ(getHintText(dialog, 1042).text, "");

  Hint shown;
  setHintBox([&](const Hint& hint) { shown = hint; });
  isFilm = true;
  QEnterEvent enter({}, {}, {});
  // Sent straight to the item, the event passes the dialog's filter as if the pointer had come to
  // it.
  QApplication::sendEvent(dialog.findItem(1227), &enter);
  EXPECT_EQ(shown.text, stringText(Text::infraredDialogTip));
  EXPECT_TRUE(shown.attention);
  QEvent leave(QEvent::Leave);
  QApplication::sendEvent(dialog.findItem(1227), &leave);
  EXPECT_EQ(shown.text, "");
  // The former callback refers to the local `shown`, so it has to be replaced before the test
  // ends.
  setHintBox([](const Hint&) {});
}

TEST(PathLabel, ShortensTheFolderBeforeTheName) {
  QFontMetrics font(QGuiApplication::font());
  QString path = "/home/anna/Bilder/Urlaub 2026/Küste.tif";
  // The room is given as the width of a sample text, so the test holds for whatever font is in
  // use.
  auto shorten = [&](const QString& asWideAs) {
    return shortenPath(path, font, font.horizontalAdvance(asWideAs));
  };
  EXPECT_EQ(shorten(path), path);
  EXPECT_EQ(shorten("/home/anna…/Küste.tif"), "/home/anna…/Küste.tif");
  // Here there is less room than the file name alone needs, so the name is cut too, and the result
  // must still fit.
  EXPECT_TRUE(shorten("Küste.t").contains("…"));
  EXPECT_LE(font.horizontalAdvance(shorten("Küste.t")), font.horizontalAdvance("Küste.t"));
}

TEST(DialogPositions, AreRememberedAndStayOnAScreen) {
  const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  const Point onLostScreen{screen.right() + 500, screen.top() + 40};
  dialogPositions()[3] = onLostScreen;
  ToolDialog window;
  placeDialogAtSavedPosition(window, 3);
  window.show();
  EXPECT_TRUE(screen.contains(window.frameGeometry()));
  // Bringing the window back onto the screen must not overwrite the stored place; only the later
  // move, by more than 48 points, does.
  EXPECT_EQ(dialogPositions()[3], onLostScreen);
  window.move(60, 70);
  EXPECT_EQ(dialogPositions()[3], (Point{60, 70}));
}

TEST(Artwork, HasThePictureOfANumberInTheColoursOfTheWindow) {
  EXPECT_TRUE(artwork(0).isNull());
  EXPECT_EQ(artworkCursor(264).hotSpot(), QPoint(3, 21));
  EXPECT_EQ(artworkCursor(7183).shape(), Qt::ArrowCursor);

  QPalette light = QGuiApplication::palette(), dark = light;
  dark.setColor(QPalette::Window, Qt::black);
  QImage onLight = artwork("delete").pixmap(24).toImage();
  QGuiApplication::setPalette(dark);
  QImage onDark = artwork("delete").pixmap(24).toImage();
  // The palette belongs to the whole application, so later tests would otherwise run with the dark
  // one.
  QGuiApplication::setPalette(light);
  // The same pixel of the picture must be dark on the light window and light on the black one.
  EXPECT_LT(qGray(onLight.pixel(12, 6)), 100);
  EXPECT_GT(qGray(onDark.pixel(12, 6)), 150);
}
