#include "platform/files/picture_mark.h"

#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <ranges>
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

/// Calls `visit` with a hash of each window, which is the same wherever that stands in the file, and with its
/// place. Few are as small as `limit`, which `visit` may lower.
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
    if (mixed < limit && changes >= leastChanges) visit(mixed, i);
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
               [&](std::uint64_t hash, std::size_t) { least = hash, isEmpty = false; });
  return isEmpty ? 0 : numberOf(least);
}

std::optional<Content> contentOfPieces(const PlainFile& file) {
  std::vector<std::uint8_t> room(pieceSize);
  Content content{};
  for (std::size_t i = 0; i < pieceCount; ++i) {
    const auto number = numberAt(file, i, room);
    if (!number) return std::nullopt;
    content[i] = *number;
  }
  return content;
}

/// Half of a small file may be a profile that others have, too. So all of it counts: the smallest hashes of
/// the whole file, in the order of their places.
std::optional<Content> contentOfWhole(const PlainFile& file) {
  std::vector<std::uint8_t> bytes(std::size_t(file.status().st_size));
  const ssize_t count = pread(file.descriptor(), bytes.data(), bytes.size(), 0);
  if (count < 0) return std::nullopt;
  std::map<std::uint64_t, std::size_t> least;
  std::uint64_t limit = ~std::uint64_t(0);
  visitWindows(std::span(bytes).first(std::size_t(count)), limit, [&](std::uint64_t hash, std::size_t at) {
    least.emplace(hash, at);
    if (least.size() > pieceCount) least.erase(std::prev(least.end()));
    if (least.size() == pieceCount) limit = least.rbegin()->first;
  });
  std::map<std::size_t, std::uint32_t> numbers;
  for (const auto& [hash, at] : least) numbers[at] = numberOf(hash);
  Content content{};
  std::ranges::copy(numbers | std::views::values, content.begin());
  return content;
}

constexpr std::int64_t largestSmallFile = pieceCount * pieceSize;

std::optional<PictureMark> markOf(const PlainFile& file, bool isSmall) {
  if (file.error() != 0) return std::nullopt;
  const auto content = isSmall ? contentOfWhole(file) : contentOfPieces(file);
  if (!content) return std::nullopt;
  return PictureMark{fileStampOf(file.status()), *content};
}

/// The middle of a picture says most; the numbers of empty areas are passed over.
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
  return markOf(file, file.status().st_size <= largestSmallFile);
}

std::vector<PictureMark> marksToFind(const std::string& path) {
  const PlainFile file(path);
  const std::int64_t size = file.status().st_size;
  std::vector<PictureMark> marks;
  for (const bool isSmall : {size <= largestSmallFile, size > largestSmallFile}) {
    if (const auto mark = markOf(file, isSmall)) marks.push_back(*mark);
    // No caption is as large as its picture.
    if (size < largestSmallFile / 2 || size > largestSmallFile * 2) break;
  }
  return marks;
}

PictureKey keyOf(const PictureMark& mark) {
  return firstNumbers([&](std::size_t place) { return mark.content[place]; });
}

std::vector<std::uint32_t> readNumbersToFind(const std::string& path) {
  std::vector<std::uint32_t> numbers;
  const PlainFile file(path);
  if (file.error() != 0) return numbers;
  if (file.status().st_size > largestSmallFile * 2) {
    std::vector<std::uint8_t> room(pieceSize);
    const PictureKey key =
        firstNumbers([&](std::size_t place) { return numberAt(file, place, room).value_or(0); });
    return {key.begin(), key.end()};
  }
  for (const PictureMark& mark : marksToFind(path))
    numbers.insert(numbers.end(), mark.content.begin(), mark.content.end());
  return numbers;
}

/// In a picture that was mirrored top to bottom the same rows stand in the opposite order. Earlier versions
/// noted the numbers of a small file in any order.
static bool isOppositeOrder(std::span<const std::ptrdiff_t> places) {
  constexpr std::ptrdiff_t fewest = 5;
  std::ptrdiff_t falls = 0;
  for (std::size_t i = 1; i < places.size(); ++i) falls += places[i] < places[i - 1];
  return std::ssize(places) >= fewest && 8 * falls >= 7 * (std::ssize(places) - 1);
}

bool haveSameContent(const PictureMark& a, const PictureMark& b) {
  constexpr std::ptrdiff_t fewest = 3;
  constexpr std::int64_t tinyFile = 16 << 10;
  const auto known = [](const PictureMark& mark) {
    std::vector<std::uint32_t> numbers;
    for (const std::uint32_t number : mark.content)
      if (number != 0 && std::ranges::count(numbers, number) == 0) numbers.push_back(number);
    return numbers;
  };
  const std::vector<std::uint32_t> ofA = known(a), ofB = known(b);
  std::vector<std::ptrdiff_t> places;
  for (const std::uint32_t number : ofA) {
    const auto found = std::ranges::find(ofB, number);
    if (found != ofB.end()) places.push_back(found - ofB.begin());
  }
  const std::ptrdiff_t equal = std::ssize(places), all = std::max(std::ssize(ofA), std::ssize(ofB));
  // Most of a tiny file is what many others say, too.
  const bool isTiny = std::min(a.stamp.size, b.stamp.size) < tinyFile;
  return equal >= fewest && (isTiny ? equal == all : 4 * equal >= 3 * all) && !isOppositeOrder(places);
}

bool isSamePicture(const PictureMark& noted, const std::string& path) {
  const auto stamp = readFileStamp(path);
  if (!stamp) return false;
  if (*stamp == noted.stamp && isPrecise(*stamp)) return true;
  return std::ranges::any_of(marksToFind(path), [&](const PictureMark& mark) {
    return haveSameContent(noted, mark) || noted == mark;
  });
}
