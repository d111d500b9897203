#include <gmock/gmock.h>

#include <QPainter>

#include "platform/string_table.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/control_pane.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "widgets/look/artwork.h"
#include "widgets/picture/draw_bitmap.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

static QColor colorAt(const QImage& image, int x, int y) {
  return image.pixelColor(x, y);
}

TEST(DrawBitmap, MirrorsBeforeItTurns) {
  Bitmap bitmap(2, 1, 24);
  fillBitmapRect(bitmap, {0, 0, 1, 1}, {255, 0, 0});
  fillBitmapRect(bitmap, {1, 0, 2, 1}, {0, 0, 255});
  struct Case {
    OrientationEntry orientation;
    QSize size;
    Qt::GlobalColor topLeft;
  };
  const Case cases[] = {{{}, {20, 10}, Qt::red},
                        {{.mirrorX = true}, {20, 10}, Qt::blue},
                        {{.turn = true}, {10, 20}, Qt::red},
                        {{.mirrorX = true, .turn = true}, {10, 20}, Qt::blue}};
  for (const Case& test : cases) {
    QImage image(test.size, QImage::Format_RGB32);
    QPainter painter(&image);
    drawBitmap(painter, bitmap, bitmap.bounds(), image.rect(), test.orientation, StretchQuality::fast);
    EXPECT_EQ(colorAt(image, 2, 2), test.topLeft) << test.orientation.mirrorX << test.orientation.turn;
    EXPECT_NE(colorAt(image, image.width() - 3, image.height() - 3), test.topLeft);
  }
}

TEST(DrawBitmap, BlendsAllButTheKeyColour) {
  Bitmap bitmap(2, 2, 24);
  fillDib(bitmap, {200, 200, 200});
  fillBitmapRect(bitmap, {0, 0, 1, 2}, {255, 0, 255});
  QImage image(6, 6, QImage::Format_RGB32);
  image.fill(Qt::black);
  QPainter painter(&image);
  alphaBlendBitmap(painter, bitmap, image.rect(), RgbColor{255, 0, 255}, 128);
  EXPECT_EQ(colorAt(image, 2, 2), Qt::black);
  EXPECT_NEAR(colorAt(image, 3, 3).red(), 100, 1);
}

class StripPane : public CblDlgControl {
 public:
  QRect drawn;

 protected:
  QSize arrangeContent(QSize pane) override { return {pane.width(), 1000}; }
  void drawContent(QPainter&, const QRect& area) override { drawn = area; }
};

TEST(ControlPane, DrawsThePartThatIsScrolledTo) {
  StripPane pane;
  pane.resize(100, 200);
  pane.grab();
  EXPECT_EQ(pane.getContentRect().topLeft(), QPoint(0, 0));
  pane.scrollIntoView({0, 500, 50, 20});
  EXPECT_EQ(pane.getContentRect().bottom(), 519);
  pane.grab();
  EXPECT_EQ(pane.drawn, pane.getContentRect());
  pane.setScrollPosition({0, 5000});
  EXPECT_EQ(pane.getContentRect().bottom(), 999);
}

TEST(ControlPane, SplittersKeepTheirRatioAndTheirPanes) {
  CblPaneSplitter splitter;
  splitter.addWidget(new StripPane);
  splitter.addWidget(new StripPane);
  splitter.resize(200, 1000);
  splitter.show();
  splitter.setSplitRatio(0.25);
  EXPECT_NEAR(splitter.getSplitRatio(), 0.25, 0.01);
  splitter.setSplitRatio(0);
  EXPECT_GE(splitter.sizes()[0], 50);
}

static Node toolDialog() {
  return column({row({label("Ordner:"), combo(1042)}), toolButton(1223, 1088), button(1227, "iKPR")});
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
  comboSetItemStyle(dialog, 1042, 3, {.disabled = true, .italic = true, .indent = 2});
  comboAddString(dialog, 1042, "Alben");
  comboSetSelection(dialog, 1042, 1);
  QTest::keyClick(item<QWidget>(dialog, 1042), Qt::Key_Down);
  EXPECT_EQ(comboGetSelection(dialog, 1042), 4);
}

TEST(Hints, ComeFromTheTableUnlessTheStateWantsOthers) {
  ToolDialog dialog;
  bool isFilm = false;
  registerDialogToolTips(dialog, 110, [&](int id) -> std::optional<Hint> {
    if (id == 1227 && isFilm) return Hint{stringText(Text::infraredDialogTip), true};
    return {};
  });
  EXPECT_EQ(getHintText(dialog, 1223).text, "Aktuellen Rahmen löschen");
  EXPECT_EQ(getHintText(dialog, 1227).text, stringText(Text::dustDialogTip));
  EXPECT_EQ(getHintText(dialog, 1042).text, "");

  Hint shown;
  setHintBox([&](const Hint& hint) { shown = hint; });
  isFilm = true;
  QEnterEvent enter({}, {}, {});
  QApplication::sendEvent(dialog.findItem(1227), &enter);
  EXPECT_EQ(shown.text, stringText(Text::infraredDialogTip));
  EXPECT_TRUE(shown.attention);
  QEvent leave(QEvent::Leave);
  QApplication::sendEvent(dialog.findItem(1227), &leave);
  EXPECT_EQ(shown.text, "");
  setHintBox([](const Hint&) {});
}

TEST(PathLabel, ShortensTheFolderBeforeTheName) {
  QFontMetrics font(QGuiApplication::font());
  QString path = "/home/anna/Bilder/Urlaub 2026/Küste.tif";
  auto shorten = [&](const QString& asWideAs) {
    return shortenPath(path, font, font.horizontalAdvance(asWideAs));
  };
  EXPECT_EQ(shorten(path), path);
  EXPECT_EQ(shorten("/home/anna…/Küste.tif"), "/home/anna…/Küste.tif");
  EXPECT_TRUE(shorten("Küste.t").contains("…"));
  EXPECT_LE(font.horizontalAdvance(shorten("Küste.t")), font.horizontalAdvance("Küste.t"));
}

TEST(DialogPositions, AreRememberedAndStayOnAScreen) {
  QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  dialogPositions()[3] = {screen.right() + 500, screen.top() + 40};
  QWidget window;
  placeDialogAtSavedPosition(window, 3);
  EXPECT_EQ(window.pos(), QPoint(screen.left() + 10, screen.top() + 40));
  window.show();
  window.move(60, 70);
  EXPECT_EQ(dialogPositions()[3], (Point{60, 70}));
}

TEST(Artwork, HasThePictureOfANumberInTheColoursOfTheWindow) {
  EXPECT_TRUE(artwork(0).isNull());
  EXPECT_EQ(artworkCursor(264).hotSpot(), QPoint(3, 21));
  EXPECT_EQ(artworkCursor(1088).shape(), Qt::ArrowCursor);

  QPalette light = QGuiApplication::palette(), dark = light;
  dark.setColor(QPalette::Window, Qt::black);
  QImage onLight = artwork("delete").pixmap(24).toImage();
  QGuiApplication::setPalette(dark);
  QImage onDark = artwork("delete").pixmap(24).toImage();
  QGuiApplication::setPalette(light);
  EXPECT_LT(qGray(onLight.pixel(12, 6)), 100);
  EXPECT_GT(qGray(onDark.pixel(12, 6)), 150);
}
