#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "imaging/geometry/orientation.h"
#include "platform/geometry.h"
#include "platform/lengths.h"

// A page as it is drawn. All lengths are millimetres from the sheet's top left corner and are never rounded.

/// The sheet as the user looks at it: in landscape its sides and margins are turned already.
struct Paper {
  double width = 210, height = 297;
  DoubleRect printable{5, 5, 200, 287};  ///< what the printer can reach
  DoubleRect pageRect{5, 5, 200, 287};   ///< what the user's margins leave of that

  bool operator==(const Paper&) const = default;
};

constexpr double shortestPaperSide = 10, longestPaperSide = 20000;

/// The user's margins in millimetres, on the sheet as the user looks at it.
struct PageMargins {
  double left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const PageMargins&) const = default;
};

/// The paper that the user has chosen. How much of it can be reached is the printer's affair.
struct PaperFormat {
  std::string key = "A4", name = "A4";  ///< for printers and for the user
  double width = 210, height = 297;     ///< of the upright sheet
  bool isLandscape = false;
  PageMargins margins = {};

  bool operator==(const PaperFormat&) const = default;
};

/// A colour of sRGB.
struct PageColor {
  std::uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const PageColor&) const = default;
};

/// A line around a frame. Its middle runs `distance` outside the frame's edge, or inside when that is
/// negative.
struct PageBorder {
  double width = 0, distance = 0;
  PageColor color = {};
  bool operator==(const PageBorder&) const = default;
};

struct PagePicture {
  std::string path;
  /// The whole picture, turned and mirrored as `orientation` says, lies here before the element's angle is
  /// applied. What stands out of the element's frame is cropped.
  DoubleRect rect = {};
  PreviewOrientation orientation = {};
  std::string name = {};  ///< Texts call the picture so; by its file's name when it is empty.

  bool operator==(const PagePicture&) const = default;
};

// These have the numbers of records and documents. Only a paragraph within a text can be justified.
enum class TextPlacement : std::int32_t { left = 1, right, above, below };
enum class TextAlignment : std::int32_t { left = 1, center, right, justified };

struct TextFont {
  std::string name = "Arial";
  double points = 8;
  bool bold = false, italic = false, underline = false, strikeout = false;
  PageColor color = {};

  bool operator==(const TextFont&) const = default;
};

struct PageText {
  /// RTF, or else plain text in `font` and `alignment`. Placeholders are filled when it is drawn.
  std::string text = {};
  TextFont font = {};
  TextPlacement placement = TextPlacement::below;
  TextAlignment alignment = TextAlignment::center;
  bool flipH = false, flipV = false;  ///< Both together are half a turn; a text is never drawn mirrored.
  int quarterTurns = 0;               ///< clockwise

  bool operator==(const PageText&) const = default;
};

/// A picture with its texts. An element without a picture is a free text: its caption fills the frame.
struct PageElement {
  DoubleRect frame = {};
  double angle = 0;  ///< degrees clockwise about the frame's centre, for picture, borders and texts alike
  std::optional<PagePicture> picture = {};
  std::vector<PageBorder> borders = {};
  PageText caption = {};  ///< stands beside the frame
  PageText note = {};     ///< stands inside the frame

  bool operator==(const PageElement&) const = default;
};

/// So far the borders stand out of the frame.
double borderReachOf(const PageElement& element);

/// A line that the program writes itself, in the middle of its box's height and shortened to its width.
struct PageLabel {
  DoubleRect box = {};
  std::string text = {};  ///< Line feeds make several lines.
  TextFont font = {};
  TextAlignment alignment = TextAlignment::left;
  bool isPath = false;  ///< A path or name loses its middle when it is too long, any other text its end.

  bool operator==(const PageLabel&) const = default;
};

struct Page {
  Paper paper = {};
  std::vector<PageElement> elements = {};  ///< from the bottom to the top
  std::vector<PageLabel> labels = {};

  bool operator==(const Page&) const = default;
};

/// What a frame shows of its picture, seen in the file's own orientation.
struct VisiblePart {
  double width = 0, height = 0;  ///< The whole picture would have this size on the paper.
  DoubleRect rect = {};          ///< in millimetres from the picture's corner; all zero when nothing shows

  bool isEmpty() const { return !(rect.width > 0 && rect.height > 0); }
  /// The same rectangle with the picture's sides as 1.
  DoubleRect fractions() const {
    return {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
  }
};
VisiblePart visiblePartOf(const PagePicture& picture, const DoubleRect& frame);

/// Takes a quarter turn out of the element's angle and gives it to its picture. Frame and picture stay where
/// they are on the page, and the texts go to the sides that are now above and below.
void moveQuarterTurnIntoPicture(PageElement& element);
