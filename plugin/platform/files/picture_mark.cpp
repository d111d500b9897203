#include "platform/files/picture_mark.h"

#include <unistd.h>

#include <algorithm>
#include <span>
#include <vector>

#include "platform/files/plain_file.h"

namespace {

constexpr std::size_t pieceSize = 64 << 10, windowSize = 64;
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

/// The smallest hash of all windows in the piece. It stays when the bytes are moved by a few thousand.
std::uint32_t printOf(std::span<const std::uint8_t> piece) {
  constexpr std::uint64_t behind = factorBehindWindow();
  std::uint64_t hash = 0;
  std::uint32_t least = 0;
  std::size_t changes = 0;
  const auto hasChange = [&](std::size_t i) { return std::size_t(piece[i] != piece[i - samplePeriod]); };
  for (std::size_t i = samplePeriod; i < piece.size(); ++i) {
    hash = hash * factor + piece[i] + 1;
    changes += hasChange(i);
    if (i < samplePeriod + windowSize) continue;
    hash -= behind * (piece[i - windowSize] + std::uint64_t(1));
    changes -= hasChange(i - windowSize);
    const auto print = std::uint32_t((hash * mixer) >> 32);
    if (changes >= leastChanges && print - 1 < least - 1) least = print;
  }
  return least;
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
  const std::int64_t last = std::max<std::int64_t>(mark.stamp.size - std::int64_t(pieceSize), 0);
  std::vector<std::uint8_t> piece(pieceSize);
  for (std::size_t i = 0; i < mark.content.size(); ++i) {
    const std::int64_t start = last * std::int64_t(i) / std::int64_t(mark.content.size() - 1);
    const ssize_t count = pread(file.descriptor(), piece.data(), piece.size(), start);
    if (count < 0) return std::nullopt;
    mark.content[i] = printOf(std::span(piece).first(std::size_t(count)));
  }
  return mark;
}

bool haveSameContent(const PictureMark& a, const PictureMark& b) {
  constexpr std::ptrdiff_t fewest = 3;
  std::ptrdiff_t equal = 0;
  for (std::size_t i = 0; i < a.content.size(); ++i)
    equal += a.content[i] != 0 && a.content[i] == b.content[i];
  const auto known = [](const PictureMark& mark) {
    return std::ssize(mark.content) - std::ranges::count(mark.content, 0U);
  };
  // A large profile may be the same in two small files.
  return equal >= fewest && 3 * equal >= 2 * std::max(known(a), known(b));
}

bool isSamePicture(const PictureMark& noted, const std::string& path) {
  const auto stamp = readFileStamp(path);
  if (!stamp) return false;
  if (*stamp == noted.stamp && isPrecise(*stamp)) return true;
  const auto mark = markPicture(path);
  return mark && (haveSameContent(noted, *mark) || (*stamp == noted.stamp && noted.content == mark->content));
}
