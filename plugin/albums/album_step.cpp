#include "albums/album_step.h"

#include <algorithm>
#include <limits>
#include <tuple>
#include <unordered_map>

#include "platform/files/paths.h"

namespace {

class SamePicture {
 public:
  explicit SamePicture(const Album& album) : album_(album) {
    for (std::size_t place = 0; place < album.entries.size(); ++place) {
      const AlbumEntry& entry = album.entries[place];
      byId_[entry.id] = place;
      if (entry.isWaiting) continue;
      byName_[getFileNamePart(entry.path)] = place;
    }
  }

  const AlbumEntry* find(const AlbumEntry& entry) const {
    const std::size_t place = placeOf(entry);
    return place == nowhere ? nullptr : &album_.entries[place];
  }

  /// Entries that aren't there stand behind all others.
  std::size_t placeOf(const AlbumEntry& entry) const {
    if (const auto same = byId_.find(entry.id); same != byId_.end()) return same->second;
    if (entry.isWaiting) return nowhere;
    // An album may hold copies of one picture, so its print alone doesn't tell.
    const auto named = byName_.find(getFileNamePart(entry.path));
    const bool isIts = named != byName_.end() && !isOtherPicture(entry, album_.entries[named->second]);
    return isIts ? named->second : nowhere;
  }

 private:
  static constexpr std::size_t nowhere = std::numeric_limits<std::size_t>::max();

  static bool isOtherPicture(const AlbumEntry& a, const AlbumEntry& b) {
    return a.mark.hasPrint() && b.mark.hasPrint() && a.mark.print != b.mark.print;
  }

  const Album& album_;
  std::unordered_map<AlbumEntryId, std::size_t> byId_;
  std::unordered_map<std::string, std::size_t> byName_;
};

bool isArrangedAlike(const AlbumEntry& a, const AlbumEntry& b) {
  return std::tie(a.place, a.orientation, a.isMarked) == std::tie(b.place, b.orientation, b.isMarked);
}

/// `after` is null for a picture that was taken out and is back.
void takeBackEntry(AlbumEntry& entry, const AlbumEntry& before, const AlbumEntry* after) {
  const auto takeBackField = [&](auto field) {
    if (!after || entry.*field == after->*field) entry.*field = before.*field;
  };
  takeBackField(&AlbumEntry::place);
  takeBackField(&AlbumEntry::orientation);
  takeBackField(&AlbumEntry::isMarked);
}

}  // namespace

const AlbumEntry* findSamePicture(const Album& album, const AlbumEntry& entry) {
  return SamePicture(album).find(entry);
}

bool AlbumStep::isEmpty() const {
  const SamePicture later(after);
  return !typed && before.entries.size() == after.entries.size() &&
         std::ranges::all_of(before.entries, [&](const AlbumEntry& entry) {
           const AlbumEntry* same = later.find(entry);
           return same && isArrangedAlike(entry, *same);
         });
}

void AlbumStep::takeBack(Album& album) const {
  const SamePicture earlier(before), later(after);
  for (AlbumEntry& entry : album.entries) {
    if (const AlbumEntry* former = earlier.find(entry)) takeBackEntry(entry, *former, later.find(entry));
  }
  std::vector<AlbumEntry> returning;
  for (const SamePicture present(album); AlbumEntry entry : before.entries) {
    if (entry.isWaiting || later.find(entry) || present.find(entry)) continue;
    entry.path = joinPath(album.folder, getFileNamePart(entry.path));
    if (isSamePicture(entry.mark, entry.path)) returning.push_back(std::move(entry));
  }
  album.entries.insert(album.entries.end(), returning.begin(), returning.end());
  if (!std::ranges::equal(before.entries, after.entries, {}, &AlbumEntry::id, &AlbumEntry::id))
    std::ranges::stable_sort(album.entries, {},
                             [&](const AlbumEntry& entry) { return earlier.placeOf(entry); });
}
