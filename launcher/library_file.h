#pragma once

#include <elf.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/stream.h"

/// A shared library as a file: looked into, never run. The system's loader trusts a library, and dies of one
/// that is cut off. Everything throws `DataError` when the file is not a whole library.
class LibraryFile {
 public:
  explicit LibraryFile(const std::string& path);

  bool exportsFunction(std::string_view name) const;
  /// The bytes of an exported constant; empty when there is none of this name.
  std::vector<std::byte> readConstant(std::string_view name);

 private:
  template <class Record>
  std::vector<Record> readRecords(std::uint64_t offset, std::uint64_t count);
  void requireInFile(std::uint64_t offset, std::uint64_t size);
  const Elf64_Shdr& section(std::size_t index) const;
  const Elf64_Sym* findExport(std::string_view name, int type) const;

  CblFileStream file_;
  std::vector<Elf64_Shdr> sections_;
  std::vector<Elf64_Sym> symbols_;
  std::vector<char> names_;  ///< of the symbols, with a zero at the end
};
