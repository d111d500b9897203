/*
 * Draws a page in millimetres: first its elements, then its labels on top. Within an element the
 * picture comes first, then the borders, then caption and note, so later parts cover earlier ones.
 * Texts are laid out through the shared `texts_`, and boundsOf takes the same layouts and boxes as
 * the painting, so the two agree. Text is laid out in its own finer unit, so the painter is scaled
 * down before it draws any. Each painting step that changes the painter's state does so within a
 * PainterScope, which keeps it from leaking into the next.
 */
#include "print/painter/page_painter.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetricsF>
#include <QPainterPath>

#include "print/painter/text_document.h"
#include "print/painter/text_layouts.h"

namespace {

/// Gives the painter its state back, also when a picture throws.
class PainterScope {
 public:
  explicit PainterScope(QPainter& painter) : painter_(painter) { painter_.save(); }
  ~PainterScope() { painter_.restore(); }
  PainterScope(const PainterScope&) = delete;
  PainterScope& operator=(const PainterScope&) = delete;

 private:
  QPainter& painter_;
};

// A negative amount shrinks the rectangle, and too large a one turns it inside out, which
// isEmpty() reports.
QRectF grownBy(const DoubleRect& rect, double amount) {
  return toQRectF(rect).adjusted(-amount, -amount, amount, amount);
}

}  // namespace

// Turns about the centre of the frame. The call made last acts on a point first, so the centre
// moves to the origin, the turn happens there, and the centre moves back.
QTransform turnOf(const PageElement& element) {
  const QPointF center = toQRectF(element.frame).center();
  return QTransform()
      .translate(center.x(), center.y())
      .rotate(element.angle)
      .translate(-center.x(), -center.y());
}

PagePainter::PagePainter(PageSources sources)
    : sources_(std::move(sources)), texts_(std::make_unique<TextLayouts>()) {}

// Defined here because destroying the layouts needs the complete type TextLayouts.
PagePainter::~PagePainter() = default;

// Layouts are made with colours that have already gone through deviceColor, so they must be
// dropped when that conversion starts to give other results.
void PagePainter::forgetColors() {
  texts_->clear();
}

void PagePainter::paint(QPainter& painter, const Page& page) {
  for (const PageElement& element : page.elements) paint(painter, element, page.paper);
  for (const PageLabel& label : page.labels) paint(painter, label);
}

void PagePainter::paint(QPainter& painter, const PageElement& element, const Paper& paper) {
  const PainterScope scope(painter);
  // `true` combines the turn with the transform the caller has set, such as its zoom, instead of
  // replacing it.
  if (element.angle != 0) painter.setTransform(turnOf(element), true);
  if (element.picture) paintPicture(painter, *element.picture, element.frame);
  paintBorders(painter, element);
  for (const TextRole role : {TextRole::caption, TextRole::note}) paintText(painter, element, role, paper);
}

void PagePainter::paint(QPainter& painter, const PageLabel& label) {
  const PainterScope scope(painter);
  painter.translate(label.box.x, label.box.y);
  painter.scale(1 / textUnitsPerMillimeter, 1 / textUnitsPerMillimeter);
  // After the scaling the painter counts in text units, so the box is enlarged by the same factor
  // and starts at the origin.
  const QRectF box(QPointF(), toQRectF(label.box).size() * textUnitsPerMillimeter);
  const QFont font = charFormatOf(label.font).font();
  const QFontMetricsF metrics(font);
  QStringList lines = QString::fromStdString(label.text).split('\n');
  // Lines are shortened one by one to the width of the box. A path loses its middle, so that its
  // start and the file name stay readable.
  for (QString& line : lines)
    line = metrics.elidedText(line, label.isPath ? Qt::ElideMiddle : Qt::ElideRight, box.width());
  painter.setFont(font);
  painter.setPen(deviceColor(label.font.color));
  // Lines that are together higher than the box stay centred and run over its edges instead of
  // being cut.
  painter.drawText(box, int(qtAlignmentOf(label.alignment)) | Qt::AlignVCenter | Qt::TextDontClip,
                   lines.join('\n'));
}

QRectF PagePainter::boundsOf(const PageElement& element, const Paper& paper) {
  QRectF bounds = grownBy(element.frame, borderReachOf(element));
  for (const TextRole role : {TextRole::caption, TextRole::note}) {
    // Slanted letters reach beyond their box.
    if (const auto place = placeOfText(element, role, paper)) bounds |= grownBy(place->box, freeTextInset);
  }
  // Everything is joined before the turn. The result is the upright rectangle around the turned
  // one, so it's larger than the element at slanted angles.
  return turnOf(element).mapRect(bounds);
}

std::optional<PagePainter::TextPlace> PagePainter::placeOfText(const PageElement& element, TextRole role,
                                                               const Paper& paper) {
  const TextLayout* layout = layoutOf(element, role, paper);
  if (!layout) return {};
  const DoubleRect box = textBoxOf(element, role, layout->length, layout->depth);
  // Tells whether a free text is too deep for its frame. A depth of up to one inset more than the
  // box still passes, as it ends within the frame's lower inset.
  return TextPlace{box, !element.picture && layout->depth > box.height + freeTextInset};
}

const TextLayout* PagePainter::layoutOf(const PageElement& element, TextRole role, const Paper& paper) {
  const PageText& text = textOf(element, role);
  // An empty text has no layout, and neither has the note of an element without a picture. Callers
  // must expect null.
  if (text.text.empty() || (role == TextRole::note && !element.picture)) return nullptr;
  // Lets the placeholders of a free text be asked for with an empty picture. The lambdas below
  // refer to locals, so they are valid only during this call.
  const PagePicture none;
  const PagePicture& picture = element.picture ? *element.picture : none;
  return texts_->layoutOf(
      text, picture.path, lineRoomOf(element, role, paper),
      [&](std::string_view token) {
        // Without a source the token stays in the text as it is.
        return sources_.placeholder ? sources_.placeholder(picture, token) : std::nullopt;
      },
      [&](PageColor color) { return toPageColor(deviceColor(color)); });
}

void PagePainter::paintText(QPainter& painter, const PageElement& element, TextRole role,
                            const Paper& paper) {
  const TextLayout* layout = layoutOf(element, role, paper);
  if (!layout) return;
  const PainterScope scope(painter);
  const QRectF box = toQRectF(textBoxOf(element, role, layout->length, layout->depth));
  QAbstractTextDocumentLayout::PaintContext context;
  if (!element.picture && layout->depth > box.height()) {
    // Set before the painter is moved and scaled, because the frame is in millimetres of the page.
    // The clip of the context is in text units and relative to the document.
    painter.setClipRect(toQRectF(element.frame), Qt::IntersectClip);
    context.clip = {QPointF(), box.size() * textUnitsPerMillimeter};
  }
  const int turns = quarterTurnsOf(element, role);
  // The corner of the box where the text begins after its turn. After one clockwise quarter that
  // is the top right, from where the lines run down. The index relies on quarterTurnsOf giving 0
  // to 3.
  const QPointF origins[] = {box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()};
  painter.translate(origins[turns]);
  painter.rotate(90 * turns);
  painter.scale(1 / textUnitsPerMillimeter, 1 / textUnitsPerMillimeter);
  layout->document.documentLayout()->draw(&painter, context);
}

void PagePainter::paintPicture(QPainter& painter, const PagePicture& picture, const DoubleRect& frame) const {
  const VisiblePart part = visiblePartOf(picture, frame);
  if (part.isEmpty() || !sources_.drawPicture) return;
  const PainterScope scope(painter);
  // The origin goes to the picture's centre, so mirroring and turning leave it in place. As the
  // last call acts first, the picture is turned before it's mirrored. The final shift puts the
  // origin at the top left of the whole, unturned picture, which is what `part` is measured from.
  painter.translate(toQRectF(picture.rect).center());
  painter.scale(picture.orientation.flipX ? -1 : 1, picture.orientation.flipY ? -1 : 1);
  painter.rotate(90 * (picture.orientation.quarterTurns & 3));
  painter.translate(-part.width / 2, -part.height / 2);
  // A clip at an angle is slow on the screen, so a whole picture goes without one.
  constexpr double unseen = 1e-6;
  if (part.rect.width < part.width - unseen || part.rect.height < part.height - unseen)
    painter.setClipRect(toQRectF(part.rect), Qt::IntersectClip);
  sources_.drawPicture(painter, picture, part);
}

void PagePainter::paintBorders(QPainter& painter, const PageElement& element) const {
  for (const PageBorder& border : element.borders) {
    const QRectF outer = grownBy(element.frame, border.distance + border.width / 2);
    const QRectF inner = grownBy(element.frame, border.distance - border.width / 2);
    // The negated comparison also skips a width that is not a number. The outer rectangle is empty
    // when a negative distance shrinks it past the frame's centre.
    if (!(border.width > 0) || outer.isEmpty()) continue;
    QPainterPath ring;
    ring.addRect(outer);
    // The path fills by the odd-even rule, so the second rectangle becomes a hole. A border 2 wide
    // at a distance of 3 covers 2 to 4 outside the frame. An inner rectangle turned inside out
    // would cut a false hole, so the border is then filled whole.
    if (!inner.isEmpty()) ring.addRect(inner);
    painter.fillPath(ring, deviceColor(border.color));
  }
}

QColor PagePainter::deviceColor(PageColor color) const {
  return sources_.deviceColor ? sources_.deviceColor(color) : toQColor(color);
}
