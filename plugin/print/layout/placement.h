#pragma once

#include <functional>
#include <optional>
#include <span>

#include "print/layout/picture_size.h"
#include "settings/documents/print_template_document.h"

/// The top left corner of the first place in reading order where a rectangle of this size lies in the area
/// and keeps the gaps to everything that is occupied.
std::optional<DoublePoint> findFreePlace(std::vector<DoubleRect> occupied, double width, double height,
                                         const DoubleRect& area, DoublePoint gaps);

/// The millimetres that the largest caption of the page takes above and below its picture. `boundsOf` gives
/// what an element takes with its caption.
struct CaptionRoom {
  double above = 0, below = 0;
};
CaptionRoom captionRoomOf(const LayoutPage& page,
                          const std::function<DoubleRect(const LayoutElement&)>& boundsOf);

enum class WhenPageIsFull { newPage, overlap, cancel };

struct PlacementRules {
  Paper paper = {};
  PrintDialogSettings settings = {};
  /// The user is asked once for all that is placed together.
  std::function<WhenPageIsFull()> ask = [] { return WhenPageIsFull::cancel; };
  std::optional<TemplateRecord> templateOfNewPages = {};
  /// Pictures that lie on their side are stood up, and one that finds no place is tried the other way.
  bool turnsToFit = false;
  DoublePoint overlapCorner = {};
  /// The first picture is dropped with its centre here. Over a cell it takes that cell, and the others take
  /// the next free ones; elsewhere no cell is filled.
  std::optional<DoublePoint> dropPlace = {};
  /// The millimetres of one point of the screen, by which a dropped picture snaps; with 0 it doesn't.
  double snappingPoint = 0;
  /// What an element takes of the page with its caption. Without this function it is its turned frame.
  std::function<DoubleRect(const LayoutElement&)> boundsOf = {};
};

/// Puts the pictures into the free cells or onto free places of the current page; a new page becomes the
/// current one. They are selected. It answers the paths of those that fit no empty page.
std::vector<std::string> placeFiles(Layout& layout, std::span<const LayoutPicture> pictures,
                                    const PlacementRules& rules);
/// Adds an empty cell with the preset's long and short side and selects it. It answers false when it fits no
/// empty page.
bool placeNewCell(Layout& layout, const PlacementRules& rules);

/// Inserts a page behind the current one, with the rules' template, and makes it the current one.
void addPage(Layout& layout, const PlacementRules& rules);
