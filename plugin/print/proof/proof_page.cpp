/*
 * Builds the additions to a proof as a page of their own, on the same paper: the wedge as a
 * picture element and the legend as labels. The wedge is placed first, at the bottom of the
 * printable area, and the legend is stacked upwards from it according to its number of lines. The
 * page that is being proofed is only read, for its paper and its pictures.
 */
#include "print/proof/proof_page.h"

#include <QDate>
#include <QFontMetricsF>
#include <ranges>

#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "print/painter/text_document.h"

namespace {

// Any intent other than perceptual and relative is named as absolute.
std::string proofIntentName(RenderingIntent intent) {
  if (intent == RenderingIntent::perceptual) return stringText(Text::proofPerceptual);
  return stringText(intent == RenderingIntent::relativeColorimetric ? Text::proofRelative
                                                                    : Text::proofAbsolute);
}

std::string nameOrNone(const std::string& name) {
  return name.empty() ? stringText(Text::proofNone) : name;
}

/// The lines stand in the order of reading.
std::vector<std::string> legendLines(const Page& page, const ProofSettings& settings,
                                     const ProofLegend& legend) {
  const auto today = [](const char* part) { return QDate::currentDate().toString(part).toStdString(); };
  std::vector lines{fillText(Text::proofDateLine, {today("dd"), today("MM"), today("yyyy")})};
  // A picture that is placed twice gets two lines; elements without a picture get none.
  for (const PageElement& element : page.elements) {
    if (!element.picture) continue;
    const std::string& path = element.picture->path;
    lines.push_back(fillText(Text::proofPictureLine, {getFileNamePart(path), legend.profileNameOf(path)}));
  }
  // This is the intent from the pictures to the reference; the printer's line names the one from
  // the reference to the printer.
  lines.push_back(
      fillText(Text::proofReferenceLine, {settings.referenceName, proofIntentName(settings.adaptation)}));
  lines.push_back(fillText(Text::proofPrinterLine, {nameOrNone(legend.printerName),
                                                    nameOrNone(getFileNamePart(legend.printerProfilePath)),
                                                    proofIntentName(settings.proofIntent())}));
  return lines;
}

// Shrinks the text until it takes less than 80 percent of the box. The sizes run 75, 60, 48, 38,
// 30, 24, 19, 15, 12 and 9, where the loop ends even if the text is still too wide.
PageLabel tooWideWarning(const DoubleRect& box) {
  constexpr double shrinking = 0.8, smallest = 10;
  PageLabel label{
      box, stringText(Text::proofDoesNotFitPaper), {.points = 75, .bold = true}, TextAlignment::center};
  // The font is measured in text units, as the painter lays it out, and read anew at each call.
  const auto width = [&] {
    return QFontMetricsF(charFormatOf(label.font).font())
               .horizontalAdvance(QString::fromStdString(label.text)) /
           textUnitsPerMillimeter;
  };
  while (width() >= shrinking * box.width && label.font.points >= smallest)
    label.font.points = int(label.font.points * shrinking);
  return label;
}

}  // namespace

Page proofAnnotationsOf(const Page& page, const ProofSetup& proof, const ProofLegend& legend) {
  constexpr double gap = 10 * millimetresPerInch / 72, lineHeight = 3.3;
  const DoubleRect& area = page.paper.printable;
  // `proof.wedge` is used without a test, so the caller must have a wedge.
  const MediaWedge& wedge = *proof.wedge;
  // A wedge wider than the area sticks out equally on both sides: 140 mm on an area of 100 mm that
  // begins at 5 run from -15 to 125.
  const DoubleRect whole{area.x + (area.width - wedge.width) / 2, area.y + area.height - wedge.height,
                         wedge.width, wedge.height};
  // The frame is cut to the area while the picture keeps its whole rectangle, so the wedge is
  // cropped and not scaled. Scaling would spoil its patch sizes.
  const DoubleRect frame = intersectRectDouble(whole, area);
  Page added{page.paper, {{.frame = frame, .picture = PagePicture{wedge.path, whole}}}};
  if (legend.isForScreen && wedge.width > area.width) added.labels.push_back(tooWideWarning(frame));

  const std::vector<std::string> lines = legendLines(page, proof.settings, legend);
  // Five lines take 16.5 mm, and with the gap of ten points (about 3.5 mm) the first begins some
  // 20 mm above the wedge.
  double top = whole.y - gap - double(lines.size()) * lineHeight;
  for (const std::string& line : lines) {
    added.labels.push_back({{area.x, top, area.width, lineHeight}, line});
    top += lineHeight;
  }
  return added;
}
