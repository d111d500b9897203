#include "print/job/single_print.h"

#include <algorithm>
#include <cmath>

#include "pipeline/image_run.h"
#include "print/job/page_writer.h"
#include "print/job/picture_rows.h"

namespace {

/// A profile that can't be read counts as a printer's, so that the job tells of it.
CblIcmProfile chosenPrinterProfile(const ColorSettings& colors) {
  if (colors.outputColor != OutputColor::profile) return {};
  const CblIcmProfile profile(colors.outputProfile);
  const auto kind = readProfileKind(profile);
  return !kind || kind == ProfileKind{ProfileClass::output, ProfileSpace::rgb} ? profile : CblIcmProfile();
}

void writeSinglePage(RunOrder order, const Paper& paper, SinglePrintOptions options, PageWriter& writer,
                     Progress& progress) {
  const CblIcmProfile profile =
      writer.printer() ? chosenPrinterProfile(order.settings.colors) : CblIcmProfile();
  DeviceColors colors(profile, order.settings.colors.intent);
  order.settings.colors.outputColor = OutputColor::rgb;
  // With a printer's profile the samples are reduced to 8 bits only after their conversion.
  if (profile.isValid() && order.frame.bitDepth == 8) order.frame.bitDepth = 16, order.frame.rawOutput = 0;

  const RowFormat format = describeDelivery(order).format;
  const double scale = writer.resolutionFor(format.xResolution) / millimetresPerInch;
  PagePainter painter({.drawPicture = [&](QPainter& page, const PagePicture&, const VisiblePart& part) {
    PictureRows source =
        prepareFrameRows(order, part.fractions(), part.width * scale, part.height * scale, progress);
    const int height = source.rows->format().height;
    Rows rows = changeRows(colors.convert(std::move(source.rows), source.profile),
                           [&progress, height](auto, int row) { progress.report(row, height); });
    writer.drawRows(page, std::move(rows), placeOfPart(source.part, part));
  }});
  writer.addPage(singlePrintPage(paper, format.width, format.height, format.xResolution, options), painter);
}

}  // namespace

Page singlePrintPage(const Paper& paper, int width, int height, double resolution,
                     SinglePrintOptions options) {
  const DoubleRect& area = paper.printable;
  if (options.fitsToPage) {
    constexpr double noise = 1e-9;
    resolution =
        std::floor(std::max(width / area.width, height / area.height) * millimetresPerInch + noise) + 1;
  }
  DoubleRect rect{area.x, area.y, width / resolution * millimetresPerInch,
                  height / resolution * millimetresPerInch};
  if (options.centersOnPage) {
    rect.x += std::max(area.width - rect.width, 0.0) / 2;
    rect.y += std::max(area.height - rect.height, 0.0) / 2;
  }
  return {paper, {{.frame = intersectRectDouble(rect, area), .picture = PagePicture{{}, rect}}}};
}

PrintDocument singlePrintOf(RunOrder order, const Paper& paper, SinglePrintOptions options) {
  const bool hasProfile = chosenPrinterProfile(order.settings.colors).isValid();
  const std::string scratchFolder = order.settings.scratchFolder;
  return {"Brightlane Print", std::bind_front(writeSinglePage, std::move(order), paper, options), hasProfile,
          scratchFolder};
}
