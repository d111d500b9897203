#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "albums/album.h"
#include "thumbnails/folder_listing.h"
#include "thumbnails/thumbnail_sizes.h"

/// What placing needs to know of the pane that shows albums.
struct AlbumSheet {
  int sizeStep = 3;
  int width = 800;

  CellShape cell() const { return {sizeStep, true}; }
};

/// No cell lies further right or down than this.
constexpr int farthestAlbumPlace = 10'000'000;

struct NewAlbumEntry {
  AlbumEntry entry;
  /// Without a wish the entry goes behind the last one. A taken place gives a cascade.
  std::optional<Point> wishedPlace = {};
};
void appendAndPlace(Album& album, std::span<const NewAlbumEntry> added, const AlbumSheet& sheet);

/// The pictures as a person reads the sheet, without those that still wait.
std::vector<AlbumEntry> entriesInReadingOrder(const Album& album, const AlbumSheet& sheet);

/// The files of entries, by their paths.
using FileFacts = std::unordered_map<std::string, PictureFile>;
/// Lays the entries out in rows. Sorting by size or date needs to know the files.
void sortAndArrange(Album& album, SortMode mode, const AlbumSheet& sheet, const FileFacts& files = {});
void snapAllToGrid(Album& album, const AlbumSheet& sheet);
/// Spreads the places, or draws them together, for another size of the thumbnails.
void changeSizeClass(Album& album, int oldStep, int newStep);
