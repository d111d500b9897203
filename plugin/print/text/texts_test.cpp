#include <QImage>

#include "print/job/test_prints.h"
#include "print/painter/page_painter.h"
#include "print/painter/text_document.h"
#include "print/text/text_settings.h"

namespace {

using testing::HasSubstr;

const TextFont redTimes{"Times New Roman", 10.5, true, true, true, true, {200, 0, 0}};
const RichText mixedText{{TextAlignment::right, {{"plain ", {}}, {"loud\n😀", redTimes}}},
                         {TextAlignment::justified, {{"", redTimes}}}};

TEST(TextDocument, KeepsEveryFormat) {
  QTextDocument document;
  fillTextDocument(document, mixedText);
  EXPECT_EQ(richTextOf(document), mixedText);
}

TEST(TextSettings, FormatsStayUnlessTextOrFontChange) {
  const PageText text = withRichText({}, mixedText);
  PageText settings = plainSettingsOf(text);
  settings.placement = TextPlacement::left;
  EXPECT_EQ(withPlainSettings(text, settings).text, text.text);
  settings.alignment = TextAlignment::center;
  const RichText centred = richTextOf(withPlainSettings(text, settings));
  EXPECT_EQ(centred.at(0), (TextParagraph{TextAlignment::center, mixedText[0].runs}));
  settings.font.points = 20;
  EXPECT_EQ(richTextOf(withPlainSettings(text, settings)).at(0).runs,
            std::vector<TextRun>({{"plain loud", settings.font}}));
  settings.text.clear();
  EXPECT_EQ(withPlainSettings(text, settings).text, "");
}

TEST(TextPresets, ComeBackAndAreCheckedAgainstTheirLength) {
  const PageText settings{"Grüße\n<%make>",
                          {"Serif", 14, true, false, true, false, {1, 2, 3}},
                          TextPlacement::left,
                          TextAlignment::right,
                          true,
                          false,
                          3};
  RecordBytes record = textPresetOf(settings);
  EXPECT_EQ(record.size(), settings.text.size() + 293);
  EXPECT_EQ(readTextPreset(record), settings);
  EXPECT_EQ(readTextPreset(std::span(record).first(291)), std::nullopt);
  record[0] = record[4] = record[10] = std::byte(77);
  EXPECT_EQ(readTextPreset(record), (PageText{.text = settings.text, .font = settings.font, .flipH = true}));
  record[290] = std::byte(1);
  EXPECT_EQ(readTextPreset(record), std::nullopt);
}

class PrintedTexts : public PrintTest {
 protected:
  /// The boxes of the lines that a PDF file has, in millimetres.
  static std::vector<QRectF> linesOfPdf(const std::string& path) {
    std::istringstream numbers(
        outputOfCommand("pdftotext -bbox-layout " + path + " - | grep '<line' | tr -c '0-9.' ' '"));
    std::vector<QRectF> lines;
    for (double left, top, right, bottom; numbers >> left >> top >> right >> bottom;)
      lines.emplace_back(QPointF(left, top) * 25.4 / 72, QPointF(right, bottom) * 25.4 / 72);
    std::ranges::sort(lines, {}, &QRectF::top);
    return lines;
  }

  /// The box of what is dark within `area` of a screen's picture.
  static QRectF inkWithin(const QImage& screen, double scale, const QRectF& area) {
    QRect ink;
    const QRect pixels = QRectF(area.topLeft() * scale, area.size() * scale).toRect();
    for (int y = pixels.top(); y <= pixels.bottom(); ++y) {
      for (int x = pixels.left(); x <= pixels.right(); ++x)
        if (qGray(screen.pixel(x, y)) < 200) ink |= QRect(x, y, 1, 1);
    }
    return {QPointF(ink.topLeft()) / scale, QSizeF(ink.size()) / scale};
  }
};

TEST_F(PrintedTexts, BreakOnPaperAsOnTheScreenAtEveryZoom) {
  std::string words;
  for (int word = 0; word < 40; ++word)
    words += std::string(std::size_t(word * 7 % 9 + 1), word % 2 ? 'M' : 'l') + " ";
  const Page page{
      printer_.paper(),
      {{.frame = {20, 20, 70, 90}, .caption = {words, {.points = 11}, {}, TextAlignment::center}}}};
  ASSERT_TRUE(send(documentOf(jobOf({page}))).isDone());
  const std::vector<QRectF> lines = linesOfPdf(server_.document(1));
  ASSERT_GE(lines.size(), 6U);
  EXPECT_NEAR(lines.front().top(), 21, 0.5);

  PagePainter pagePainter({});
  for (const double scale : {4.3, 11.0}) {
    QImage screen(QSize(120, 120) * scale, QImage::Format_RGB32);
    screen.fill(Qt::white);
    QPainter painter(&screen);
    painter.scale(scale, scale);
    pagePainter.paint(painter, page);
    for (const QRectF& line : lines) {
      const QRectF ink = inkWithin(screen, scale, {0, line.top() + 0.3, 119, line.height() - 0.6});
      EXPECT_NEAR(ink.left(), line.left(), 0.5) << scale;
      EXPECT_NEAR(ink.right(), line.right(), 0.5) << scale;
      EXPECT_NEAR(ink.center().y(), line.center().y(), 0.5) << scale;
    }
  }
}

TEST_F(PrintedTexts, TurnedCaptionsStandInTheirBoxes) {
  PagePainter pagePainter({});
  for (int turns = 0; turns < 4; ++turns) {
    PageElement element = pictureAt("none", {30, 30, 40, 40});
    element.caption = {
        "HHHH", {},   turns % 2 ? TextPlacement::right : TextPlacement::above, TextAlignment::left, false,
        false,  turns};
    QImage screen(1000, 1000, QImage::Format_RGB32);
    screen.fill(Qt::white);
    QPainter painter(&screen);
    painter.scale(10, 10);
    pagePainter.paint(painter, element, {});
    // The text begins at that end of the edge where reading begins.
    const QPointF expected[] = {{34, 28}, {72, 34}, {66, 28}, {72, 66}};
    EXPECT_LT(QLineF(inkWithin(screen, 10, {0, 0, 99, 99}).center(), expected[turns]).length(), 0.5) << turns;
  }
}

TEST_F(PrintedTexts, PlaceholdersSayWhatAnotherProgramWrote) {
  const std::string path = quartersFile();
  outputOfCommand(
      "exiftool -q -overwrite_original -Make='Käfer {AG}' -ISO=640 -GPSMapDatum=WGS-84 -IPTC:City=Kiel "
      "-IPTC:Keywords=sea -IPTC:Keywords=sail " +
      path);
  PageElement element = pictureAt(path, {20, 20, 160, 20});
  element.caption.text = "<%fileName>|<%make>|<%iso>|<%gpsMapDat>|<%iCity>|<%iKeyword>|<%model>|<%Make>";
  writeDocumentAsPdf(documentOf(jobOf({{{}, {element}}})), at("page.pdf"), progress_);
  EXPECT_THAT(outputOfCommand("pdftotext " + at("page.pdf") + " -"),
              HasSubstr("quarters.tif|Käfer {AG}|640|WGS-84|Kiel|sea, sail||<%Make>"));
  element.picture->name = "Käfer.tif";
  writeDocumentAsPdf(documentOf(jobOf({{{}, {element}}})), at("page.pdf"), progress_);
  EXPECT_THAT(outputOfCommand("pdftotext " + at("page.pdf") + " -"), HasSubstr("Käfer.tif|Käfer {AG}|"));
}

}  // namespace
