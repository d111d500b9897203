#include "platform/files/picture_mark.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <span>
#include <tuple>
#include <vector>

#include "platform/files/plain_file.h"

namespace {

using Content = decltype(PictureMark::content);

constexpr std::size_t pieceSize = 64 << 10, windowSize = 64, pieceCount = std::tuple_size_v<Content>;
/// Samples, pixels and the codes of empty areas repeat after so many bytes, whatever their kind.
constexpr std::size_t samplePeriod = 12;
/// Paper, borders and sky are alike in many files. Only where so much changes does a window count.
constexpr std::size_t leastChanges = 16;

constexpr std::uint64_t factor = 0x9E3779B97F4A7C15, mixer = 0xD6E8FEB86659FD93;

constexpr std::uint64_t factorBehindWindow() {
  std::uint64_t power = 1;
  for (std::size_t i = 0; i < windowSize; ++i) power *= factor;
  return power;
}

/// Calls `visit` with a hash of each window, wherever that stands in the file. Few are as small as `limit`,
/// which `visit` may lower.
template <class Visit>
void visitWindows(std::span<const std::uint8_t> bytes, std::uint64_t& limit, Visit visit) {
  constexpr std::uint64_t behind = factorBehindWindow();
  std::uint64_t hash = 0;
  std::size_t changes = 0;
  const auto hasChange = [&](std::size_t i) { return std::size_t(bytes[i] != bytes[i - samplePeriod]); };
  for (std::size_t i = samplePeriod; i < bytes.size(); ++i) {
    hash = hash * factor + bytes[i] + 1;
    changes += hasChange(i);
    if (i < samplePeriod + windowSize) continue;
    hash -= behind * (bytes[i - windowSize] + std::uint64_t(1));
    changes -= hasChange(i - windowSize);
    const std::uint64_t mixed = (hash ^ (hash >> 32)) * mixer;
    if (mixed < limit && changes >= leastChanges) visit(mixed);
  }
}

/// The small hashes differ in their low digits only.
std::uint32_t numberOf(std::uint64_t hash) {
  return std::max(std::uint32_t(hash), 1U);
}

/// Gives one number of a large file's content; nothing when it can't be read there. The smallest hash of a
/// piece stays when its bytes are moved by a few thousand.
std::optional<std::uint32_t> numberAt(const PlainFile& file, std::size_t index,
                                      std::span<std::uint8_t> room) {
  const std::int64_t lastStart = file.status().st_size - std::ssize(room);
  const ssize_t count =
      pread(file.descriptor(), room.data(), room.size(), lastStart * std::int64_t(index) / (pieceCount - 1));
  if (count < 0) return std::nullopt;
  std::uint64_t least = ~std::uint64_t(0);
  bool isEmpty = true;
  visitWindows(room.first(std::size_t(count)), least,
               [&](std::uint64_t hash) { least = hash, isEmpty = false; });
  return isEmpty ? 0 : numberOf(least);
}

bool isSmall(std::int64_t size) {
  return size <= std::int64_t(pieceCount * pieceSize);
}

/// Half of a small file may be a profile that others have, too. So all of it counts: the smallest hashes of
/// the whole file.
std::optional<Content> contentOfSmallFile(const PlainFile& file) {
  std::vector<std::uint8_t> bytes(std::size_t(file.status().st_size));
  const ssize_t count = pread(file.descriptor(), bytes.data(), bytes.size(), 0);
  if (count < 0) return std::nullopt;
  std::vector<std::uint64_t> least;
  std::uint64_t limit = ~std::uint64_t(0);
  visitWindows(std::span(bytes).first(std::size_t(count)), limit, [&](std::uint64_t hash) {
    const auto place = std::ranges::lower_bound(least, hash);
    if (place != least.end() && *place == hash) return;
    least.insert(place, hash);
    if (least.size() > pieceCount) least.pop_back();
    if (least.size() == pieceCount) limit = least.back();
  });
  Content content{};
  std::ranges::transform(least, content.begin(), numberOf);
  return content;
}

/// The middle of a large picture says most; the numbers of empty areas are passed over.
template <class NumberAt>
PictureKey firstNumbers(NumberAt number) {
  PictureKey key{};
  std::size_t found = 0;
  for (const std::size_t place : {5, 10, 7, 12, 3, 8, 14, 1, 6, 11, 4, 9, 2, 13, 0, 15}) {
    if (found == key.size()) break;
    if (const std::uint32_t one = number(place); one != 0) key[found++] = one;
  }
  return key;
}

/// Cards and some network drives count in seconds, in which a camera takes several pictures of one size.
bool isPrecise(const FileStamp& stamp) {
  constexpr std::int64_t coarsest = 10'000'000;
  return stamp.changed % coarsest != 0;
}

}  // namespace

std::optional<PictureMark> markPicture(const std::string& path) {
  const PlainFile file(path);
  if (file.error() != 0) return std::nullopt;
  PictureMark mark{fileStampOf(file.status())};
  if (isSmall(mark.stamp.size)) {
    const auto content = contentOfSmallFile(file);
    if (!content) return std::nullopt;
    mark.content = *content;
    return mark;
  }
  std::vector<std::uint8_t> room(pieceSize);
  for (std::size_t i = 0; i < pieceCount; ++i) {
    const auto number = numberAt(file, i, room);
    if (!number) return std::nullopt;
    mark.content[i] = *number;
  }
  return mark;
}

PictureKey keyOf(const PictureMark& mark) {
  if (isSmall(mark.stamp.size)) return {mark.content[0], mark.content[1]};
  return firstNumbers([&](std::size_t place) { return mark.content[place]; });
}

PictureKey readPictureKey(const std::string& path) {
  const PlainFile file(path);
  if (file.error() != 0) return {};
  if (isSmall(file.status().st_size)) return keyOf(markPicture(path).value_or(PictureMark()));
  std::vector<std::uint8_t> room(pieceSize);
  return firstNumbers([&](std::size_t place) { return numberAt(file, place, room).value_or(0); });
}

/// A picture that was mirrored top to bottom has the same rows in another order.
static bool isAtSamePlace(std::uint32_t number, const PictureMark& a, const PictureMark& b) {
  const auto placeIn = [&](const PictureMark& mark) {
    return std::ranges::find(mark.content, number) - mark.content.begin();
  };
  return isSmall(a.stamp.size) || std::abs(placeIn(a) - placeIn(b)) <= 1;
}

bool haveSameContent(const PictureMark& a, const PictureMark& b) {
  constexpr std::ptrdiff_t fewest = 3;
  constexpr std::int64_t tinyFile = 16 << 10;
  const auto known = [](const PictureMark& mark) {
    std::vector<std::uint32_t> numbers(mark.content.begin(), mark.content.end());
    std::erase(numbers, 0U);
    std::ranges::sort(numbers);
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    return numbers;
  };
  const std::vector<std::uint32_t> ofA = known(a), ofB = known(b);
  // Most of a tiny file is what many others say, too.
  if (std::min(a.stamp.size, b.stamp.size) < tinyFile) return std::ssize(ofA) >= fewest && ofA == ofB;
  const std::ptrdiff_t equal = std::ranges::count_if(ofA, [&](std::uint32_t number) {
    return std::ranges::binary_search(ofB, number) && isAtSamePlace(number, a, b);
  });
  return equal >= fewest && 4 * equal >= 3 * std::max(std::ssize(ofA), std::ssize(ofB));
}

bool isSamePicture(const PictureMark& noted, const std::string& path) {
  const auto stamp = readFileStamp(path);
  if (!stamp) return false;
  if (*stamp == noted.stamp && isPrecise(*stamp)) return true;
  const auto mark = markPicture(path);
  return mark && (haveSameContent(noted, *mark) || noted == *mark);
}
