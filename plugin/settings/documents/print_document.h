#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "settings/documents/xml_document.h"

struct PrintBorder {
  bool isUsed = false;
  std::uint32_t size = 0;     ///< tenths of a millimetre
  std::int32_t distance = 0;  ///< tenths of a millimetre outside the frame
  std::uint16_t red = 0, green = 0, blue = 0;

  bool operator==(const PrintBorder&) const = default;
};

struct PrintFont {
  std::int16_t version = 0;
  std::int16_t size = 0;
  std::int32_t style = 0;
  bool underline = false, strikeout = false;
  std::string name;
  std::uint32_t color = 0;
  std::int16_t forcedHeight = 0;  ///< 0 = as the size says

  bool operator==(const PrintFont&) const = default;
};

struct PrintText {
  std::string text;
  std::int32_t placement = 0, alignment = 0;
  PrintFont font;
  bool flipH = false, flipV = false;
  std::int16_t rotation = 0;

  bool operator==(const PrintText&) const = default;
};

struct PrintPicture {
  Rect thumbnailPosition, framePosition;
  bool flipH = false, flipV = false;
  double angle = 0;  ///< degrees

  // Only pictures have these, no free texts and template thumbnails.
  bool preferSaveSpec = false;
  bool doubleFile = false;
  std::int32_t loadPriority = 0;
  bool needsThumbnail = false;
  std::int32_t markType = 0;
  bool isReadable = true;
  float externalScale = 0;
  std::string path;
  std::string fileMark;              ///< which file stood there when the document was saved
  std::int16_t fileOrientation = 0;  ///< its EXIF orientation; 0 in older documents
  std::string saveName;
  bool clickedFlipH = false, clickedFlipV = false;
  std::int16_t clickedRotation = 0;

  bool operator==(const PrintPicture&) const = default;
};

/// A picture or a text on a page.
struct PrintElement {
  std::string originId;
  bool isSelectable = false, isSelected = false, isSelectedTemporarily = false;
  DoubleRect position;
  bool cropMode = false;
  std::array<PrintBorder, 5> borders;
  bool isFreeText = false;
  PrintText text, note;
  bool textIsTooHigh = false;
  bool isTemplateThumbnail = false;
  std::uint32_t uniqueId = 0;
  std::uint32_t templatePartnerId = 0;
  PrintPicture picture;
  std::vector<XmlNode> unknown;  ///< what another version has written, for the next time that it is saved

  bool operator==(const PrintElement&) const = default;
};

struct PrintGuide {
  bool isUsed = false;
  bool isHorizontal = false;
  std::int16_t page = 0;
  double millimeters = 0;

  bool operator==(const PrintGuide&) const = default;
};

struct PrintGrid {
  bool isShown = false;
  std::int32_t type = 0, units = 0;
  DoublePoint offset, spacing;
  std::uint8_t red = 0, green = 0, blue = 0;

  bool operator==(const PrintGrid&) const = default;
};

/// Lengths are millimetres. Older documents have no paper, and so no width.
struct PrintPaper {
  std::string key, name;
  double width = 0, height = 0;
  bool isLandscape = false;
  double left = 0, top = 0, right = 0, bottom = 0;  ///< the user's margins

  bool operator==(const PrintPaper&) const = default;
};

/// The pages of the print dialog with everything on them.
struct PrintLayout {
  std::int16_t currentPage = 0;
  PrintPaper paper;
  std::vector<std::vector<PrintElement>> pages;
  PrintGrid grid;
  bool showsTextBoxes = false, showsTemplates = false, showsGuides = false;
  std::vector<PrintGuide> guides;
  std::vector<XmlNode> unknown;

  bool operator==(const PrintLayout&) const = default;
};

// A document with more than this couldn't be read again, since the elements that hold them have other
// children too.
constexpr std::size_t mostElementsOnPage = mostXmlChildren, mostLayoutPages = mostXmlChildren - 4,
                      mostLayoutGuides = mostXmlChildren - 15;

/// A picture that is exported with the layout.
struct PictureCopy {
  std::string source, copy;
};

/// Pictures in or below `folder`, where the document stands, are named without it, so that all can be moved
/// together.
XmlDocument putPrintDialog(PrintLayout layout, const std::string& folder = {});
/// Makes a document that stands in one folder with copies of its pictures and names them without folder.
XmlDocument putExportedPrintDialog(PrintLayout layout, std::span<const PictureCopy> copies);
/// `folder` is where the document stands. A picture that isn't there is taken from where it was when the
/// document was saved, or before it was exported. It gives nothing when the document holds something else.
std::optional<PrintLayout> getPrintDialog(const XmlDocument& document, const std::string& folder);
