#include <cstdint>
#include <cstdlib>

#include "albums/album_file.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"

/// The bytes are the first two entries of the store's directory, and what stands behind all 1,000.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::size_t head = 40, directorySize = 20'000;
  if (size < head) return 0;
  std::vector<std::byte> file(directorySize);
  const auto bytes = std::as_bytes(std::span(data, size));
  std::ranges::copy(bytes.first(head), file.begin());
  file.insert(file.end(), bytes.begin() + head, bytes.end());
  const TemporaryFile folder("album");
  createFolderTree(folder.path());
  if (!writeFile(joinPath(folder.path(), "info.alb"), file)) std::abort();

  // What was read is written as it was.
  AlbumFile album("album", folder.path() + "/");
  album.isChanged = true;
  album.save({});
  album.close();
  std::vector<AlbumEntry> again = readAlbumEntries(folder.path() + "/");
  if (again.size() != album.album.entries.size()) std::abort();
  for (std::size_t i = 0; i < again.size(); ++i) {
    again[i].id = album.album.entries[i].id;
    if (again[i] != album.album.entries[i]) std::abort();
  }
  return 0;
}
