#include "print/dialog/canvas/proof_marks.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/bitmap_rows.h"
#include "print/proof/proof_page.h"
#include "widgets/picture/draw_bitmap.h"

ProofMarks::ProofMarks(const Proofing& proofing, const CblPrinter& printer, LayoutEditor& editor,
                       ScreenPictures& pictures, CblPageCanvas& canvas, CblIcmProfile monitor)
    : QObject(&canvas),
      proofing_(proofing),
      printer_(printer),
      editor_(editor),
      pictures_(pictures),
      canvas_(canvas),
      monitor_(monitor.isValid() ? std::move(monitor) : standardProfile(StandardProfile::sRgb)),
      painter_({.drawPicture = [this](QPainter& painter, const PagePicture&, const VisiblePart& part) {
        painter.drawImage(QRectF(0, 0, part.width, part.height), wedge_);
      }}) {
  canvas.paintOverElements = [this](QPainter& painter) {
    const QRectF seen = painter.clipBoundingRect();
    for (const PageElement& element : marks_.elements) painter_.paint(painter, element, marks_.paper);
    for (const PageLabel& label : marks_.labels)
      if (seen.intersects(toQRectF(label.box))) painter_.paint(painter, label);
  };
  connect(&proofing, &Proofing::changed, this, &ProofMarks::convertWedge);
  connect(&printer, &CblPrinter::changed, this, &ProofMarks::update);
  connect(&editor, &LayoutEditor::changed, this, &ProofMarks::update);
  connect(&editor, &LayoutEditor::settingsChanged, this, &ProofMarks::update);
  connect(&pictures, &ScreenPictures::colorsChanged, this, [this] { profileNames_.clear(), update(); });
  convertWedge();
}

void ProofMarks::update() {
  Page marks;
  if (proofing_.setup().isOn()) {
    Page page{editor_.paper()};
    for (const LayoutElement& element : editor_.page().elements)
      if (element.isPicture()) page.elements.push_back({.picture = PagePicture{element.path}});
    marks = proofAnnotationsOf(page, proofing_.setup(),
                               {printer_.getDeviceName(), editor_.settings().printerProfile,
                                std::bind_front(&ProofMarks::profileNameOf, this), true});
  }
  if (std::exchange(marks_, marks) != marks) canvas_.viewport()->update();
}

void ProofMarks::convertWedge() {
  update();
  if (!proofing_.setup().isOn()) return;
  const auto convert = [setup = proofing_.setup(), monitor = monitor_](Progress&) {
    TransformsTo screen(monitor, RenderingIntent::relativeColorimetric);
    const Bitmap pixels = bitmapOfRows(*screen.convert(setup.wedge->rows(), setup.reference));
    return std::pair(setup.wedge, imageOfBitmap(pixels).convertToFormat(QImage::Format_RGB32));
  };
  tasks_.start(convert, [this](const Outcome&, const auto& converted) {
    if (converted.first == proofing_.setup().wedge) wedge_ = converted.second;
    canvas_.viewport()->update();
  });
}

/// The name is empty until the file has been read.
std::string ProofMarks::profileNameOf(const std::string& path) {
  const auto [known, isNew] = profileNames_.try_emplace(path);
  if (!isNew) return known->second;
  const auto read = [path, orderFor = pictures_.orders(),
                     standIn = CblIcmProfile(editor_.settings().proofProfile)](Progress& progress) {
    return sourceProfileName(orderFor(path, progress), standIn);
  };
  tasks_.start(read, [this, path](const Outcome&, std::string name) {
    profileNames_[path] = std::move(name);
    update();
  });
  return {};
}
