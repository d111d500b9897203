#include "albums/album_layout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>
#include <unordered_map>

#include "thumbnails/reading_order.h"

namespace {

constexpr int albumGap = CellShape::gap;

Point withinAlbum(Point place) {
  return {std::clamp(place.x, albumGap, farthestAlbumPlace),
          std::clamp(place.y, albumGap, farthestAlbumPlace)};
}

/// The places of an album's cells, from top to bottom, so that a new one looks only at its neighbours.
class TakenPlaces {
 public:
  explicit TakenPlaces(const AlbumSheet& sheet) : cell_(sheet.cell()), width_(sheet.width) {}

  void add(Point place) { places_.emplace(place.y, place.x); }

  Point findFreePlaceAtEnd() const {
    if (places_.empty()) return {albumGap, albumGap};
    const auto [top, left] = *places_.rbegin();
    int x = left + cell_.width() + albumGap;
    const auto covers = [&](const Place& other) { return std::abs(other.second - x) <= cell_.width(); };
    const auto neighbours = from(top - cell_.height() + 1);
    while (x + cell_.width() <= width_ - albumGap) {
      const auto other = std::find_if(neighbours, places_.end(), covers);
      if (other == places_.end()) return {x, top};
      x = other->second + cell_.width() + albumGap;
    }
    return {albumGap, top + cell_.height() + albumGap};
  }

  Point cascade(Point place) const {
    while (true) {
      const auto end = from(place.y + albumGap);
      const auto other = std::find_if(from(place.y - albumGap + 1), end, [&](const Place& near) {
        return std::abs(near.second - place.x) < albumGap;
      });
      if (other == end) return place;
      place = {other->second + albumGap, other->first + albumGap};
    }
  }

 private:
  using Place = std::pair<int, int>;
  std::set<Place>::const_iterator from(int top) const {
    return places_.lower_bound({top, std::numeric_limits<int>::min()});
  }

  CellShape cell_;
  int width_;
  std::set<Place> places_;
};

/// Counts the cells that stand exactly on each place of the grid.
class AlbumGrid {
 public:
  explicit AlbumGrid(const AlbumSheet& sheet)
      : pitch_{sheet.cell().width() + albumGap, sheet.cell().height() + albumGap},
        columns_(std::max(1, (sheet.width - albumGap) / pitch_.x)) {}

  Point placeOf(int index) const { return placeOf(index % columns_, index / columns_); }

  void count(Point place, int change) {
    const int column = (place.x - albumGap) / pitch_.x, number = rowOf(place);
    if (column < 0 || column >= columns_ || place != placeOf(column, number)) return;
    Row& row = rows_[number];
    row.cells.resize(std::size_t(columns_));
    int& cells = row.cells[std::size_t(column)];
    row.taken += int(cells + change > 0) - int(cells > 0);
    cells += change;
  }

  Point nearestFreeGridPlace(Point place) const {
    std::optional<Point> above, below;
    for (int row = rowOf(place); row >= 0 && !above; --row) above = nearestInRow(row, place);
    int row = rowOf(place) + 1;
    do below = nearestInRow(row++, place);
    while (!below && !above);
    return above && (!below || distance(*above, place) <= distance(*below, place)) ? *above : *below;
  }

 private:
  struct Row {
    std::vector<int> cells;
    int taken = 0;
  };

  static int distance(Point a, Point b) { return int(std::hypot(a.x - b.x, a.y - b.y)); }
  int rowOf(Point place) const { return std::max(0, (place.y - albumGap) / pitch_.y); }
  Point placeOf(int column, int row) const {
    return {albumGap + column * pitch_.x, albumGap + row * pitch_.y};
  }

  std::optional<Point> nearestInRow(int number, Point place) const {
    const auto row = rows_.find(number);
    if (row != rows_.end() && row->second.taken == columns_) return {};
    std::optional<Point> nearest;
    for (int column = 0; column < columns_; ++column) {
      if (row != rows_.end() && row->second.cells[std::size_t(column)] > 0) continue;
      const Point free = placeOf(column, number);
      if (!nearest || distance(free, place) < distance(*nearest, place)) nearest = free;
    }
    return nearest;
  }

  Point pitch_;
  int columns_;
  std::unordered_map<int, Row> rows_;
};

}  // namespace

void appendAndPlace(Album& album, std::span<const NewAlbumEntry> added, const AlbumSheet& sheet) {
  if (added.empty()) return;
  TakenPlaces taken(sheet);
  for (const AlbumEntry& entry : album.entries) taken.add(entry.place);
  for (const NewAlbumEntry& one : added) {
    const Point wished = one.wishedPlace ? *one.wishedPlace : taken.findFreePlaceAtEnd();
    AlbumEntry& entry = album.entries.emplace_back(one.entry);
    entry.place = withinAlbum(taken.cascade(withinAlbum(wished)));
    taken.add(entry.place);
  }
}

std::vector<AlbumEntry> entriesInReadingOrder(const Album& album, const AlbumSheet& sheet) {
  std::vector<AlbumEntry> entries = collectAlbumEntries(album, ExportChoice::all);
  sortInReadingOrder(entries, sheet.cell().height(), &AlbumEntry::place);
  return entries;
}

void sortAndArrange(Album& album, SortMode mode, const AlbumSheet& sheet, const FileFacts& files) {
  using Sortable = std::pair<PictureFile, AlbumEntry*>;
  std::vector<Sortable> sortable;
  for (AlbumEntry& entry : album.entries) {
    const auto file = files.find(entry.path);
    sortable.emplace_back(file == files.end() ? PictureFile{entry.path} : file->second, &entry);
  }
  std::ranges::stable_sort(sortable, [mode](const Sortable& a, const Sortable& b) {
    return isSortedBefore(a.first, b.first, mode);
  });
  const AlbumGrid grid(sheet);
  std::vector<AlbumEntry> sorted;
  for (const auto& [file, entry] : sortable) {
    entry->place = grid.placeOf(int(sorted.size()));
    sorted.push_back(std::move(*entry));
  }
  album.entries = std::move(sorted);
}

void snapAllToGrid(Album& album, const AlbumSheet& sheet) {
  AlbumGrid grid(sheet);
  for (const AlbumEntry& entry : album.entries) grid.count(entry.place, 1);
  for (AlbumEntry& entry : album.entries) {
    grid.count(entry.place, -1);
    entry.place = grid.nearestFreeGridPlace(entry.place);
    grid.count(entry.place, 1);
  }
}

/// Each direction follows its own pitch, since the lines of text below a thumbnail keep their height.
void changeSizeClass(Album& album, int oldStep, int newStep) {
  const CellShape before{oldStep, true}, after{newStep, true};
  const auto scaled = [](int place, int oldSize, int newSize) {
    return albumGap + int(std::int64_t(place - albumGap) * (newSize + albumGap) / (oldSize + albumGap));
  };
  for (AlbumEntry& entry : album.entries) {
    entry.place = withinAlbum({scaled(entry.place.x, before.width(), after.width()),
                               scaled(entry.place.y, before.height(), after.height())});
  }
}
