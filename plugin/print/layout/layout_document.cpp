#include "print/layout/layout_document.h"

#include <QByteArray>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <functional>

#include "imagefiles/picture_print.h"
#include "imagefiles/renamed_pictures.h"
#include "imaging/geometry/orientation.h"
#include "imaging/parallel_rows.h"
#include "platform/files/paths.h"
#include "platform/outcome.h"
#include "print/layout/frame_geometry.h"
#include "print/page/stored_text.h"

namespace {

constexpr RecordType keptLayoutType = "PDUR";
constexpr std::int32_t keptLayoutId = 130;

/// Nothing lies farther from the sheet, in millimetres.
constexpr double farthestPlace = 1e6;

bool isSoundPlace(double place) {
  return std::abs(place) <= farthestPlace;
}

bool isSoundRect(const DoubleRect& rect) {
  return isSoundPlace(rect.x) && isSoundPlace(rect.y) && isSoundPlace(rect.width) &&
         isSoundPlace(rect.height) && rect.width > 0 && rect.height > 0;
}

Rect inHundredths(const DoubleRect& rect) {
  const auto hundredths = [](double length) {
    return static_cast<std::int32_t>(std::lround(std::clamp(length, -farthestPlace, farthestPlace) * 100));
  };
  return {hundredths(rect.x), hundredths(rect.y), hundredths(rect.x + rect.width),
          hundredths(rect.y + rect.height)};
}

/// Only how the picture's stored rectangle lies to the frame's counts, so both may have any unit. Hundredths
/// of this program are taken as they are, or the picture would change a little each time that it is stored.
DoubleRect pictureRectOf(const PrintPicture& stored, const DoubleRect& frame) {
  const Rect &picture = stored.thumbnailPosition, &cell = stored.framePosition;
  if (picture == cell || cell.right <= cell.left || cell.bottom <= cell.top) return frame;
  const auto way = [](double from, double to) { return to - from; };
  if (cell == inHundredths(frame)) {
    const DoubleRect rect{picture.left / 100.0, picture.top / 100.0, way(picture.left, picture.right) / 100,
                          way(picture.top, picture.bottom) / 100};
    return isSoundRect(rect) ? unitedRect(rect, frame) : frame;
  }
  const double scaleX = frame.width / way(cell.left, cell.right),
               scaleY = frame.height / way(cell.top, cell.bottom);
  const DoubleRect rect{frame.x + way(cell.left, picture.left) * scaleX,
                        frame.y + way(cell.top, picture.top) * scaleY,
                        way(picture.left, picture.right) * scaleX, way(picture.top, picture.bottom) * scaleY};
  return isSoundRect(rect) && isSoundRect(coverFrame(rect, frame)) ? coverFrame(rect, frame) : frame;
}

std::string storedMarkOf(const PictureMark& mark) {
  return QByteArray(reinterpret_cast<const char*>(&mark), sizeof mark).toHex().toStdString();
}

std::optional<PictureMark> pictureMarkOf(const std::string& stored) {
  PictureMark mark;
  const QByteArray bytes = QByteArray::fromHex(QByteArray::fromStdString(stored));
  if (bytes.size() != sizeof mark) return std::nullopt;
  std::memcpy(&mark, bytes.data(), sizeof mark);
  return mark;
}

PrintElement storedElementOf(const LayoutElement& element) {
  PrintElement stored;
  stored.isSelectable = true;
  stored.isSelected = element.isSelected;
  stored.position = element.frame;
  stored.cropMode = element.cropMode;
  stored.borders = element.borders;
  stored.isFreeText = element.isFreeText;
  stored.text = storedTextOf(element.caption);
  stored.note = storedTextOf(element.note);
  stored.isTemplateThumbnail = element.isCell;
  stored.uniqueId = element.id;
  stored.templatePartnerId = element.partner;
  PrintPicture& picture = stored.picture;
  picture.thumbnailPosition = inHundredths(element.pictureRect);
  picture.framePosition = inHundredths(element.frame);
  picture.flipH = element.flipH;
  picture.flipV = element.flipV;
  picture.angle = element.angle;
  picture.clickedRotation = std::int16_t(element.uprightTurns);
  picture.externalScale = 1;
  picture.path = element.path;
  if (element.mark) picture.fileMark = storedMarkOf(*element.mark);
  picture.fileOrientation = std::int16_t(element.fileOrientation);
  picture.saveName = element.copiedFrom;
  stored.unknown = element.unknown;
  return stored;
}

std::optional<LayoutElement> layoutElementOf(const PrintElement& stored) {
  const PrintPicture& picture = stored.picture;
  LayoutElement element{.id = stored.uniqueId,
                        .partner = stored.templatePartnerId,
                        .isFreeText = stored.isFreeText,
                        .isCell = stored.isTemplateThumbnail,
                        .isSelected = stored.isSelected,
                        .frame = stored.position,
                        .angle = std::isfinite(picture.angle) ? normalizedAngle(picture.angle) : 0,
                        .borders = stored.borders,
                        .caption = pageTextOf(stored.text),
                        .note = pageTextOf(stored.note),
                        .unknown = stored.unknown};
  if (!isSoundRect(element.frame) || (element.isPicture() && picture.path.empty())) return std::nullopt;
  element.frame.width = std::max(element.frame.width, smallestFrameSide);
  element.frame.height = std::max(element.frame.height, smallestFrameSide);
  element.pictureRect = element.frame;
  std::ranges::replace_if(element.borders, std::not_fn(isSoundBorder), unusedBorder);
  if (element.isPicture()) {
    element.pictureRect = pictureRectOf(picture, element.frame);
    element.flipH = picture.flipH;
    element.flipV = picture.flipV;
    element.uprightTurns = picture.clickedRotation & 3;
    element.cropMode = stored.cropMode;
    element.path = picture.path;
    element.mark = pictureMarkOf(picture.fileMark);
    if (isExifOrientation(picture.fileOrientation)) element.fileOrientation = picture.fileOrientation;
    element.copiedFrom = picture.saveName;
    if (element.formerName() == getFileNamePart(element.path)) element.copiedFrom.clear();
  }
  return element;
}

PrintGrid storedGridOf(const GridSettings& grid) {
  return {grid.isShown,
          static_cast<std::int32_t>(grid.mode),
          static_cast<std::int32_t>(grid.unit),
          grid.origin,
          {grid.horizontal, grid.vertical},
          grid.color.red,
          grid.color.green,
          grid.color.blue};
}

GridSettings gridSettingsOf(const PrintGrid& stored) {
  const auto isValue = [](double value) {
    return value >= GridSettings::smallestValue && value <= GridSettings::largestValue;
  };
  GridSettings grid{.isShown = stored.isShown, .color = {stored.red, stored.green, stored.blue}};
  if (GridSettings::Mode(stored.type) == GridSettings::Mode::linesPerUnit)
    grid.mode = GridSettings::Mode::linesPerUnit;
  const EblMeasureUnit unit{stored.units};
  if (unit >= EblMeasureUnit::millimeter && unit <= EblMeasureUnit::inch) grid.unit = unit;
  if (isSoundPlace(stored.offset.x) && isSoundPlace(stored.offset.y)) grid.origin = stored.offset;
  if (isValue(stored.spacing.x)) grid.horizontal = stored.spacing.x;
  if (isValue(stored.spacing.y)) grid.vertical = stored.spacing.y;
  return grid;
}

PrintPaper storedPaperOf(const PaperFormat& format) {
  const auto& [left, top, right, bottom] = format.margins;
  return {format.key, format.name, format.width, format.height, format.isLandscape, left, top, right, bottom};
}

std::optional<PaperFormat> paperFormatOf(const PrintPaper& stored) {
  const auto isBlank = [](unsigned char character) { return character <= ' '; };
  const auto isSide = [](double side) { return side >= shortestPaperSide && side <= longestPaperSide; };
  // A printer's paper has a key of one word and a name of one line.
  if (stored.key.empty() || std::ranges::any_of(stored.key, isBlank) ||
      stored.name.find('\n') != std::string::npos || !isSide(stored.width) || !isSide(stored.height))
    return std::nullopt;
  PaperFormat format{stored.key, stored.name, stored.width, stored.height, stored.isLandscape};
  if (std::ranges::all_of(std::array{stored.left, stored.top, stored.right, stored.bottom},
                          [](double margin) { return margin >= 0 && margin <= longestPaperSide; }))
    format.margins = {stored.left, stored.top, stored.right, stored.bottom};
  return format;
}

/// Saving a document takes the pictures as they are now.
PrintLayout markedLayoutOf(Layout layout) {
  renewMarks(layout);
  return storedLayoutOf(layout);
}

void writeLayoutFile(const XmlDocument& document, const Layout& layout, const std::string& path) {
  const auto isTarget = [&](const std::string& picture) {
    std::error_code error;
    return std::filesystem::equivalent(picture, path, error);
  };
  const std::string failure =
      "Das Layout konnte nicht als \"" + getFileNamePart(path) + "\" gespeichert werden.";
  if (std::ranges::any_of(picturePaths(layout), isTarget))
    throw WorkFailed(failure + " Das ist eines seiner Bilder.");
  if (const std::string why = whyTooLargeToStore(layout); !why.empty()) throw WorkFailed(failure + ' ' + why);
  if (!keepDamagedDocument(path) || document.save(path) != XmlResult::done)
    throw WorkFailed(failure + " Die Datei lässt sich nicht schreiben.");
}

}  // namespace

PrintLayout storedLayoutOf(const Layout& layout) {
  PrintLayout stored;
  stored.currentPage = toShort(layout.currentPage + 1);
  if (layout.format) stored.paper = storedPaperOf(*layout.format);
  stored.grid = storedGridOf(layout.grid);
  stored.showsTextBoxes = layout.showsTextBoxes;
  stored.showsTemplates = layout.showsTemplates;
  stored.showsGuides = layout.showsGuides;
  stored.unknown = layout.unknown;
  for (const LayoutPage& page : layout.pages) {
    std::ranges::transform(page.elements, std::back_inserter(stored.pages.emplace_back()), storedElementOf);
    for (const GuideLine& guide : page.guides) {
      stored.guides.push_back({true, guide.isHorizontal, toShort(std::ssize(stored.pages)), guide.position});
    }
  }
  return stored;
}

Layout layoutOf(const PrintLayout& stored) {
  Layout layout{.pages = std::vector<LayoutPage>(std::max<std::size_t>(stored.pages.size(), 1)),
                .grid = gridSettingsOf(stored.grid),
                .showsGuides = stored.showsGuides,
                .showsTemplates = stored.showsTemplates,
                .showsTextBoxes = stored.showsTextBoxes,
                .format = paperFormatOf(stored.paper),
                .unknown = stored.unknown};
  layout.currentPage = std::clamp<int>(stored.currentPage, 1, layout.pageCount()) - 1;
  for (std::size_t page = 0; page < stored.pages.size(); ++page) {
    for (const PrintElement& storedElement : stored.pages[page]) {
      if (auto element = layoutElementOf(storedElement))
        layout.pages[page].elements.push_back(std::move(*element));
    }
  }
  for (const PrintGuide& guide : stored.guides) {
    if (!guide.isUsed || guide.page < 1 || guide.page > layout.pageCount() ||
        !isSoundPlace(guide.millimeters))
      continue;
    layout.pageAt(guide.page - 1).guides.push_back({guide.isHorizontal, guide.millimeters});
  }
  renumberUniqueIds(layout);
  std::ranges::for_each(layout.pages, keepPartnersAdjacent);
  return layout;
}

std::string whyTooLargeToStore(const Layout& layout) {
  const auto atMost = [](const char* holder, std::size_t count, const char* things) {
    return std::string(holder) + " fasst höchstens " + std::to_string(count) + ' ' + things + '.';
  };
  std::size_t guides = 0;
  for (const LayoutPage& page : layout.pages) {
    guides += page.guides.size();
    if (page.elements.size() > mostElementsOnPage) {
      return atMost("Eine Seite", mostElementsOnPage, "Bilder, Texte und Felder");
    }
  }
  if (layout.pages.size() > mostLayoutPages) return atMost("Ein Layout", mostLayoutPages, "Seiten");
  return guides > mostLayoutGuides ? atMost("Ein Layout", mostLayoutGuides, "Hilfslinien") : "";
}

std::vector<std::string> renewMarks(Layout& layout, const Progress& progress) {
  std::vector<LayoutElement*> pictures;
  for (LayoutPage& page : layout.pages) {
    for (LayoutElement& element : page.elements)
      if (element.isPicture()) pictures.push_back(&element);
  }
  std::vector<std::uint8_t> isExchanged(pictures.size());
  parallelRows(int(pictures.size()), [&](int i) {
    progress.throwIfCancelled();
    LayoutElement& picture = *pictures[std::size_t(i)];
    const bool isSame = picture.mark && isSamePicture(*picture.mark, picture.path);
    if (isSame && picture.mark->hasPrint()) return;
    const std::optional<PictureMark> now = markPicture(picture.path);
    if (!now) return;
    isExchanged[std::size_t(i)] = picture.mark && !isSame;
    picture.mark = now;
  });
  std::vector<std::string> exchanged;
  for (std::size_t i = 0; i < pictures.size(); ++i) {
    const std::string& path = pictures[i]->path;
    if (isExchanged[i] && std::ranges::count(exchanged, path) == 0) exchanged.push_back(path);
  }
  return exchanged;
}

void findRenamedPictures(Layout& layout, const std::string& document) {
  std::vector<LayoutElement*> pictures;
  std::vector<NotedPicture> noted;
  for (LayoutPage& page : layout.pages) {
    for (LayoutElement& element : page.elements) {
      if (!element.mark) continue;
      pictures.push_back(&element);
      noted.push_back({*element.mark, element.path});
    }
  }
  const std::vector<std::string> paths = findRenamedPictures(noted, document);
  for (std::size_t i = 0; i < paths.size(); ++i) {
    if (pictures[i]->path == paths[i]) continue;
    pictures[i]->path = paths[i];
    pictures[i]->copiedFrom.clear();
  }
}

void saveLayoutDocument(const Layout& layout, const std::string& path) {
  writeLayoutFile(putPrintDialog(markedLayoutOf(layout), splitPath(path).folder), layout, path);
}

void saveExportedLayoutDocument(const Layout& layout, const std::string& path,
                                std::span<const PictureCopy> copies) {
  writeLayoutFile(putExportedPrintDialog(markedLayoutOf(layout), copies), layout, path);
}

Layout loadLayoutDocument(const std::string& path) {
  const std::string file = "Die Datei \"" + getFileNamePart(path) + "\" ";
  XmlDocument document;
  const XmlResult result = document.loadFile(path);
  if (result == XmlResult::notReadable) throw WorkFailed(file + "konnte nicht gelesen werden.");
  const auto stored = getPrintDialog(document, splitPath(path).folder);
  if (!stored || (result == XmlResult::done && stored->pages.empty()))
    throw WorkFailed(file + "enthält kein Layout.");
  if (result != XmlResult::done) throw WorkFailed(file + "ist beschädigt.");
  Layout layout = layoutOf(*stored);
  findRenamedPictures(layout, path);
  return layout;
}

Layout loadKeptLayout(const TaggedRecordFile& appStore) {
  const auto bytes = appStore.readRecord(keptLayoutType, keptLayoutId);
  XmlDocument document;
  if (!bytes || !document.parse(ByteReader(*bytes).characters(bytes->size()))) return {};
  const auto stored = getPrintDialog(document, "");
  return stored ? layoutOf(*stored) : Layout();
}

bool saveKeptLayout(TaggedRecordFile& appStore, const Layout& layout) {
  const std::string text = putPrintDialog(storedLayoutOf(layout)).text();
  return appStore.writeRecord(keptLayoutType, keptLayoutId, std::as_bytes(std::span(text)), "");
}

void followInKeptLayout(TaggedRecordFile& appStore, std::span<const FiledPicture> changes) {
  Layout layout = loadKeptLayout(appStore);
  if (followMovedPictures(layout, changes)) saveKeptLayout(appStore, layout);
}
