#pragma once

#include <QColor>
#include <QPainter>
#include <QTransform>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "print/page/page.h"
#include "print/page/text_box.h"

class TextLayouts;
struct TextLayout;

/// What the painter asks of its caller.
struct PageSources {
  /// Draws at least `part.rect` of the picture as the file has it. The painter is turned, mirrored and
  /// clipped already: the whole picture lies from (0, 0) to (`part.width`, `part.height`).
  std::function<void(QPainter& painter, const PagePicture& picture, const VisiblePart& part)> drawPicture =
      {};
  /// Gives the device's colour for a border or a text. Without it they stay sRGB.
  std::function<QColor(PageColor color)> deviceColor = {};
  /// Gives the value of a token such as "<%make>" for a picture; nothing leaves the token as it is.
  std::function<std::optional<std::string>(const PagePicture& picture, std::string_view token)> placeholder =
      {};
};

/// Draws pages for screen, printer and PDF. The `QPainter` must count in millimetres from the sheet's corner.
/// Texts that were laid out once are remembered, so a window keeps its painter. One thread uses it.
class PagePainter {
 public:
  explicit PagePainter(PageSources sources);
  ~PagePainter();

  /// Call this when `deviceColor` gives other answers than before.
  void forgetColors();

  /// Draws everything but the sheet itself.
  void paint(QPainter& painter, const Page& page);
  void paint(QPainter& painter, const PageElement& element, const Paper& paper);
  void paint(QPainter& painter, const PageLabel& label);

  /// The upright rectangle of the page that holds all that an element draws, with borders and texts.
  QRectF boundsOf(const PageElement& element, const Paper& paper);

  struct TextPlace {
    DoubleRect box;  ///< before the element's angle is applied
    bool overflows;  ///< A free text needs more height than its frame has, and is cut off.
  };
  /// It gives nothing when the element has no such text.
  std::optional<TextPlace> placeOfText(const PageElement& element, TextRole role, const Paper& paper);

 private:
  const TextLayout* layoutOf(const PageElement& element, TextRole role, const Paper& paper);
  void paintText(QPainter& painter, const PageElement& element, TextRole role, const Paper& paper);
  void paintPicture(QPainter& painter, const PagePicture& picture, const DoubleRect& frame) const;
  void paintBorders(QPainter& painter, const PageElement& element) const;
  QColor deviceColor(PageColor color) const;

  PageSources sources_;
  std::unique_ptr<TextLayouts> texts_;
};

inline QRectF toQRectF(const DoubleRect& rect) {
  return {rect.x, rect.y, rect.width, rect.height};
}

/// Takes what lies in an element's frame to its place on the page, by the element's angle.
QTransform turnOf(const PageElement& element);
