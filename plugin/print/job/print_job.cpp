#include "print/job/print_job.h"

#include <cmath>

#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "print/job/page_writer.h"
#include "print/job/picture_rows.h"
#include "print/painter/text_document.h"
#include "print/proof/cmyk_files.h"
#include "print/proof/proof_page.h"
#include "print/text/picture_metadata.h"

namespace {

/// The way of a proof's colours.
struct PressColors {
  PressColors(const ProofSetup& proof, const CblIcmProfile& printerProfile)
      : toInks(proof.reference, proof.settings.adaptation),
        toPrinter(printerProfile, proof.settings.proofIntent()) {}

  TransformsTo toInks;
  DeviceColors toPrinter;
};

/// One run of a job's pages into a writer.
class PageRun {
 public:
  PageRun(const PrintJob& job, CmykFiles* cmykFiles, PageWriter& writer, Progress& progress)
      : job_(job),
        cmykFiles_(cmykFiles),
        writer_(writer),
        progress_(progress),
        colors_(writer.printer() ? job.colors.printerProfile : CblIcmProfile(), job.colors.intent),
        painter_({.drawPicture = std::bind_front(&PageRun::drawPicture, this),
                  .deviceColor = [this](PageColor color) { return toQColor(colors_.convert(color)); },
                  .placeholder = std::bind_front(&MetadataCache::valueOf, &metadata_)}) {
    if (!writer.printer() || !job.proof.isOn()) return;
    if (!job.colors.printerProfile.isValid()) throw WorkFailed(stringText(Text::proofNeedsPrinter));
    press_.emplace(job.proof, job.colors.printerProfile);
  }

  void run() {
    for (const Page& page : job_.pages) {
      addPage(press_ ? annotated(page) : page);
      for (const PageElement& element : page.elements)
        if (press_ && cmykFiles_ && element.picture) writeCmykFile(element);
    }
  }

 private:
  static double areaOf(const VisiblePart& part) { return part.rect.width * part.rect.height; }

  void addPage(const Page& page) {
    ++pageNumber_;
    areaDone_ = areaOfPage_ = 0;
    for (const PageElement& element : page.elements)
      if (element.picture) areaOfPage_ += areaOf(visiblePartOf(*element.picture, element.frame));
    report(0);
    writer_.addPage(page, painter_);
  }

  Page annotated(Page page) const {
    const auto profileNameOf = [&](const std::string& path) {
      return sourceProfileName(job_.orderFor(path, progress_), job_.colors.defaultProfile);
    };
    const Page added = proofAnnotationsOf(
        page, job_.proof,
        {writer_.printer()->queue.name, job_.colors.printerProfile.getPath(), profileNameOf});
    page.elements.insert(page.elements.end(), added.elements.begin(), added.elements.end());
    page.labels.insert(page.labels.end(), added.labels.begin(), added.labels.end());
    return page;
  }

  void drawPicture(QPainter& painter, const PagePicture& picture, const VisiblePart& part) {
    if (press_ && picture.path == job_.proof.wedge->path) {
      // The wedge keeps its pixels, so that no patch mixes with its neighbour.
      return draw(painter, {job_.proof.wedge->rows(), job_.proof.reference, {0, 0, 1, 1}}, part);
    }
    draw(painter, rowsOf(job_.orderFor(picture.path, progress_), part), part);
  }

  /// The rows of a proof are the press's inks.
  PictureRows rowsOf(const RunOrder& order, const VisiblePart& part) {
    const double scale = writer_.resolutionFor(order.frame.resolution) / millimetresPerInch;
    PictureRows source = preparePictureRows(order, part.fractions(), part.width * scale, part.height * scale,
                                            job_.colors.defaultProfile, progress_, AreaQuality::centred);
    if (!press_) return source;
    return {press_->toInks.convert(std::move(source.rows), source.profile), job_.proof.reference,
            source.part};
  }

  void draw(QPainter& painter, PictureRows source, const VisiblePart& part) {
    Rows rows = (press_ ? press_->toPrinter : colors_).convert(std::move(source.rows), source.profile);
    const double areaOfRow = areaOf(part) / rows->format().height;
    rows = changeRows(std::move(rows), [=, this](auto, int row) { report(areaDone_ + areaOfRow * row); });
    writer_.drawRows(painter, std::move(rows), placeOfPart(source.part, part));
    areaDone_ += areaOf(part);
  }

  /// The file shows the picture mirrored and turned as the page does, to the nearest quarter.
  void writeCmykFile(const PageElement& element) {
    const VisiblePart part = visiblePartOf(*element.picture, element.frame);
    if (part.isEmpty()) return;
    RunOrder order = job_.orderFor(element.picture->path, progress_);
    PreviewOrientation shown = element.picture->orientation;
    for (long turn = 0; turn < (std::lround(element.angle / 90) & 3); ++turn)
      shown = turnDisplayedPicture(shown, true);
    order.frame.flipX = shown.flipX;
    order.frame.flipY = shown.flipY;
    order.frame.quarterTurns = shown.quarterTurns;
    order.frame.resolution = std::int16_t(writer_.resolutionFor(order.frame.resolution));
    cmykFiles_->write(order.image, *reduceToEightBits(rowsOf(order, part).rows), progress_);
  }

  void report(double area) {
    progress_.update(std::int64_t(area), std::int64_t(areaOfPage_), pageNumber_, int(job_.pages.size()));
    progress_.throwIfCancelled();
  }

  const PrintJob& job_;
  CmykFiles* cmykFiles_;
  PageWriter& writer_;
  Progress& progress_;
  DeviceColors colors_;
  std::optional<PressColors> press_;
  MetadataCache metadata_;
  PagePainter painter_;
  int pageNumber_ = 0;
  double areaDone_ = 0, areaOfPage_ = 0;  ///< Progress counts in square millimetres of pictures.
};

}  // namespace

PrintDocument documentOf(PrintJob job, std::shared_ptr<CmykFiles> cmykFiles) {
  PrintDocument document{job.title, {}, job.colors.printerProfile.isValid(), job.scratchFolder};
  document.writePages = [job = std::move(job), cmykFiles](PageWriter& writer, Progress& progress) {
    PageRun(job, cmykFiles.get(), writer, progress).run();
  };
  return document;
}

std::string sourceProfileName(const RunOrder& order, const CblIcmProfile& defaultProfile) {
  const CblIcmProfile profile = sourceProfileOf(order, defaultProfile);
  return profile.isValidFile() ? getFileNamePart(profile.getPath()) : profile.getDescription();
}
