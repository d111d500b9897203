/*
 * Turns a print layout with its pages, elements, guides and paper into an XML tree and back. The
 * list functions run in both directions, from listLayout down to borders and fonts, and what they
 * don't know is carried along in the unknown fields of the layout and its elements. Picture paths
 * are treated apart from this: the put functions shorten them before writing, and getPrintDialog
 * finds the files again after reading. Both sides rely on saveName for the place where a picture
 * was before.
 */
#include "settings/documents/print_document.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "settings/documents/xml_fields.h"

namespace {

void listBorder(XmlFields fields, PrintBorder& border) {
  fields.value("ImageFrame_Used", border.isUsed);
  fields.value("ImageFrame_Size", border.size);
  fields.value("ImageFrame_Distance", border.distance);
  fields.value("ImageFrame_ColorR", border.red);
  fields.value("ImageFrame_ColorG", border.green);
  fields.value("ImageFrame_ColorB", border.blue);
}

void listFont(XmlFields fields, PrintFont& font) {
  fields.value("FontVersion", font.version);
  fields.value("FontSize", font.size);
  fields.value("FontStyle", font.style);
  fields.value("FontUnderline", font.underline);
  fields.value("FontStrikeout", font.strikeout);
  fields.value("FontName", font.name);
  fields.value("FontColor", font.color);
  // Left out when it is 0, so most fonts have no such element. Fields listed this way have to be
  // filled in elementWithAllFields as well.
  fields.valueUnlessEmpty("Force_lfHeight", font.forcedHeight);
}

void listText(XmlFields fields, PrintText& text) {
  fields.valueUnlessEmpty("Text_String", text.text);
  fields.value("Text_Placement", text.placement);
  fields.value("Text_Alignment", text.alignment);
  fields.group("Text_Font", [&](XmlFields font) { listFont(font, text.font); });
  fields.group("Text_Orientierung", [&](XmlFields orientation) {
    orientation.value("Flip_H", text.flipH);
    orientation.value("Flip_V", text.flipV);
    orientation.value("Rotate", text.rotation);
  });
}

void listRect(XmlFields fields, Rect& rect) {
  fields.value("Position_Left", rect.left);
  fields.value("Position_Top", rect.top);
  fields.value("Position_Right", rect.right);
  fields.value("Position_Bottom", rect.bottom);
}

/// Layouts may have a quarter turn beside the angle.
void listOrientation(XmlFields fields, PrintPicture& picture) {
  // Stays false when writing, so Rotate is written as not turned and the whole turn stands in
  // Angle.
  bool quarterTurn = false;
  fields.value("Flip_H", picture.flipH);
  fields.value("Flip_V", picture.flipV);
  fields.value("Rotate", quarterTurn);
  fields.value("Angle", picture.angle);
  // Has to follow the reading of Angle, which would overwrite the sum. Rotate with an angle of 10
  // gives 100, and the next writing stores 100 without the quarter turn.
  if (quarterTurn) picture.angle += 90;
}

void listClickedOrientation(XmlFields fields, PrintPicture& picture) {
  fields.value("Flip_H", picture.clickedFlipH);
  fields.value("Flip_V", picture.clickedFlipV);
  fields.value("Rotate", picture.clickedRotation);
}

/// These flags are numbers in the file.
void listNumberFlag(XmlFields fields, std::string_view name, bool& flag) {
  // Starts from the flag, so a document without the element leaves it unchanged. When reading, any
  // number but 0 means true.
  std::int32_t number = flag;
  fields.value(name, number);
  flag = number != 0;
}

void listPictureFile(XmlFields fields, PrintPicture& picture) {
  listNumberFlag(fields, "Picture_PreferSaveSpec", picture.preferSaveSpec);
  listNumberFlag(fields, "Picture_DoubleFileFlag", picture.doubleFile);
  fields.value("Picture_LoadPrioity", picture.loadPriority);
  listNumberFlag(fields, "Picture_NeedLoadThumbnail", picture.needsThumbnail);
  fields.value("Picture_Mark_Type", picture.markType);
  listNumberFlag(fields, "Picture_isReadable", picture.isReadable);
  fields.value("Picture_Scale_External", picture.externalScale);
  fields.value("Picture_Name", picture.path);
  fields.valueUnlessEmpty("Picture_FileMark", picture.fileMark);
  fields.valueUnlessEmpty("Picture_FileOrientation", picture.fileOrientation);
  fields.valueUnlessEmpty("Picture_SaveName", picture.saveName);
  fields.group("Picture_Orientation", [&](XmlFields orientation) { listOrientation(orientation, picture); });
  fields.group("Picture_Clicked_Orientation",
               [&](XmlFields orientation) { listClickedOrientation(orientation, picture); });
}

void listElement(XmlFields fields, PrintElement& element) {
  fields.value("PD_OriginID", element.originId);
  fields.value("Is_Selectable", element.isSelectable);
  fields.value("Is_Selected", element.isSelected);
  fields.value("Is_Selected_Temp", element.isSelectedTemporarily);
  fields.group("Frame_Position", [&](XmlFields position) {
    position.value("Position_X", element.position.x);
    position.value("Position_Y", element.position.y);
    position.value("Position_H", element.position.width);
    position.value("Position_V", element.position.height);
  });
  fields.value("Frame_CropMode", element.cropMode);
  fields.list("ImageFrame", element.borders, listBorder);
  // This and isTemplateThumb have to be listed before Frame_Picture, where they decide which
  // picture fields are read.
  fields.value("isFreeText", element.isFreeText);
  fields.group("Frame_Text", [&](XmlFields text) { listText(text, element.text); });
  fields.group("Frame_Note", [&](XmlFields note) { listText(note, element.note); });
  fields.value("Text_HeightWarning", element.textIsTooHigh);
  fields.value("isTemplateThumb", element.isTemplateThumbnail);
  fields.value("Unique_Id", element.uniqueId);
  fields.value("Template_Partner_Id", element.templatePartnerId);
  fields.group("Frame_Picture", [&](XmlFields picture) {
    picture.group("Picture_Thumb_Pos",
                  [&](XmlFields rect) { listRect(rect, element.picture.thumbnailPosition); });
    picture.group("Picture_Frame_Pos",
                  [&](XmlFields rect) { listRect(rect, element.picture.framePosition); });
    // Free texts and template thumbnails have no picture file, just the two positions and perhaps
    // a turn.
    if (!element.isFreeText && !element.isTemplateThumbnail) {
      listPictureFile(picture, element.picture);
    } else if (picture.isReading() || element.picture.angle != 0) {
      picture.group("Picture_Orientation", [&](XmlFields turn) { listOrientation(turn, element.picture); });
    }
  });
}

// Gives a node with all the elements that listElement can write, as the pattern by which known and
// unknown children are told apart. It is built at the first call and shared by all later ones.
const XmlNode& elementWithAllFields() {
  static const XmlNode node = [] {
    PrintElement element;
    // These fields are left out when empty, and would then be missing from the pattern. Another
    // field listed with valueUnlessEmpty needs a value here too.
    element.text.text = element.picture.saveName = element.picture.fileMark = "x";
    element.text.font.forcedHeight = element.picture.fileOrientation = 1;
    element.note = element.text;
    XmlNode all;
    listElement(XmlFields::writingTo(all), element);
    return all;
  }();
  return node;
}

void listGrid(XmlFields fields, PrintGrid& grid) {
  fields.value("Grids_Active", grid.isShown);
  fields.value("Grid_Type", grid.type);
  fields.value("Grid_Units", grid.units);
  fields.value("Grid_OffsetX", grid.offset.x);
  fields.value("Grid_OffsetY", grid.offset.y);
  fields.value("Grid_ValueX", grid.spacing.x);
  fields.value("Grid_ValueY", grid.spacing.y);
  fields.value("Grid_Color_R", grid.red);
  fields.value("Grid_Color_G", grid.green);
  fields.value("Grid_Color_B", grid.blue);
}

void listGuides(XmlFields fields, PrintLayout& layout) {
  std::int32_t version = 3;
  // Serves the writing. After reading, the number of guides comes from the Guide_Data entries and
  // not from Guides_Count.
  auto count = static_cast<std::int32_t>(layout.guides.size());
  fields.value("Guides_VersionId", version);
  listGrid(fields, layout.grid);
  fields.value("TextBoxes_Active", layout.showsTextBoxes);
  fields.value("Templates_Active", layout.showsTemplates);
  fields.value("Guides_Active", layout.showsGuides);
  fields.value("Guides_Count", count);
  fields.list("Guide_Data", layout.guides, [](XmlFields guide, PrintGuide& data) {
    guide.value("Used", data.isUsed);
    guide.value("IsHorizontal", data.isHorizontal);
    guide.value("PageId", data.page);
    guide.value("PosInMM", data.millimeters);
  });
}

void listPaper(XmlFields fields, PrintPaper& paper) {
  fields.value("Paper_Key", paper.key);
  fields.value("Paper_Name", paper.name);
  fields.value("Paper_Width", paper.width);
  fields.value("Paper_Height", paper.height);
  fields.value("Paper_Landscape", paper.isLandscape);
  fields.value("Margin_Left", paper.left);
  fields.value("Margin_Top", paper.top);
  fields.value("Margin_Right", paper.right);
  fields.value("Margin_Bottom", paper.bottom);
}

/// Pages and their elements have their number, from 1, as value.
void listLayout(XmlFields fields, bool& isExport, PrintLayout& layout) {
  fields.value("PictureExport", isExport);
  fields.value("Active_Frame", layout.currentPage);
  // A width of 0 stands for no paper, and the group isn't written then. Reading has to look for it
  // regardless, because the width is still at its default.
  if (fields.isReading() || layout.paper.width > 0)
    fields.group("Paper", [&](XmlFields paper) { listPaper(paper, layout.paper); });
  // Counts while writing; after reading, the order of pages and elements in the document decides,
  // not their numbers. The count of elements starts again at 1 on each page.
  std::int32_t pageNumber = 0;
  fields.list("Print_Page", layout.pages, [&](XmlFields page, std::vector<PrintElement>& elements) {
    ++pageNumber;
    page.ownValue(pageNumber);
    std::int32_t elementNumber = 0;
    page.list("Frame_on_Page", elements, [&](XmlFields child, PrintElement& element) {
      ++elementNumber;
      child.ownValue(elementNumber);
      listElement(child, element);
      // Works on one element at a time, so unknown children stay with the element they were found
      // in.
      child.unknown(elementWithAllFields(), element.unknown);
    });
  });
  fields.group("Guides", [&](XmlFields guides) { listGuides(guides, layout); });
}

XmlNode layoutWithAllFields() {
  PrintLayout layout;
  // Any width above 0 does; without it the Paper group would be missing from the pattern.
  layout.paper.width = 1;
  layout.pages.resize(2);
  layout.guides.resize(2);
  bool isExport = false;
  XmlNode all;
  listLayout(XmlFields::writingTo(all), isExport, layout);
  return all;
}

// Visits the picture of each element, free texts included, so the change has to cope with an empty
// path.
template <class Change>
void forEachPicture(PrintLayout& layout, const Change& change) {
  for (auto& page : layout.pages) {
    for (PrintElement& element : page) change(element.picture);
  }
}

bool isWholePath(const std::string& path) {
  return path.starts_with('/');
}

/// Either the whole folder was moved, or the document alone.
std::string findPicture(const PrintPicture& picture, const std::string& folder, bool isExport) {
  // Outside an export a whole path is taken as it stands, without a look at the disk.
  if (!isExport && isWholePath(picture.path)) return picture.path;
  const std::string name = isExport ? getFileNamePart(picture.path) : picture.path;
  // Declares two things: the string place and a reference to saveName called former. An empty name
  // stays empty, as joining it would give the folder itself.
  const std::string place = name.empty() ? name : joinPath(folder, name), &former = picture.saveName;
  // The former place wins if it is a whole path, nothing lies at the new place, and either there
  // is no new place or the former file exists. If both files are missing, the new place is kept,
  // so a missing a_1.tif in /moved is still given as /moved/a_1.tif.
  const bool isElsewhere = isWholePath(former) && !fileExists(place) && (place.empty() || fileExists(former));
  return isElsewhere ? former : place;
}

XmlDocument writeLayout(PrintLayout& layout, bool isExport) {
  XmlDocument document;
  document.root.name = "PrintDialog";
  XmlFields fields = XmlFields::writingTo(document.root);
  listLayout(fields, isExport, layout);
  // Uses the same XmlFields after the known fields, so what was kept from an earlier reading goes
  // into the root element.
  fields.unknown(layoutWithAllFields(), layout.unknown);
  return document;
}

}  // namespace

XmlDocument putPrintDialog(PrintLayout layout, const std::string& folder) {
  forEachPicture(layout, [&](PrintPicture& picture) {
    // Pictures outside the folder keep their whole path. Those inside become relative: with the
    // folder /out, /out/a.tif is written as a.tif.
    if (folder.empty() || !picture.path.starts_with(joinPath(folder, ""))) return;
    // Has to come before the path is cut. A saveName that is already there is kept.
    if (picture.saveName.empty()) picture.saveName = picture.path;
    picture.path.erase(0, joinPath(folder, "").size());
  });
  return writeLayout(layout, false);
}

XmlDocument putExportedPrintDialog(PrintLayout layout, std::span<const PictureCopy> copies) {
  forEachPicture(layout, [&](PrintPicture& picture) {
    const auto copy = std::ranges::find(copies, picture.path, &PictureCopy::source);
    // Remembers the source before the next line replaces the path with the bare name of the copy.
    if (picture.saveName.empty()) picture.saveName = picture.path;
    // A picture without a copy gets an empty path. When the export is read, findPicture then gives
    // its saveName if that is a whole path.
    picture.path = copy == copies.end() ? "" : getFileNamePart(copy->copy);
  });
  return writeLayout(layout, true);
}

std::optional<PrintLayout> getPrintDialog(const XmlDocument& document, const std::string& folder) {
  if (document.root.name != "PrintDialog") return std::nullopt;
  PrintLayout layout;
  bool isExport = false;
  XmlFields fields = XmlFields::readingFrom(document.root);
  listLayout(fields, isExport, layout);
  fields.unknown(layoutWithAllFields(), layout.unknown);
  // Runs after the whole layout is read, as it needs each picture's path and saveName as well as
  // the export flag. The folder is where the document lies now, which may differ from where it was
  // written.
  forEachPicture(layout,
                 [&](PrintPicture& picture) { picture.path = findPicture(picture, folder, isExport); });
  return layout;
}
