#include "launcher/library_file.h"

#include <algorithm>
#include <cstring>

#include "platform/data_error.h"

LibraryFile::LibraryFile(const std::string& path) : file_(path) {
  if (!file_.openForReading()) throw DataError("the library can't be opened");
  const Elf64_Ehdr header = readRecords<Elf64_Ehdr>(0, 1).front();
  const bool isLibrary = std::memcmp(header.e_ident, ELFMAG, SELFMAG) == 0 &&
                         header.e_ident[EI_CLASS] == ELFCLASS64 && header.e_type == ET_DYN;
  if (!isLibrary) throw DataError("not a library");
  for (const Elf64_Phdr& segment : readRecords<Elf64_Phdr>(header.e_phoff, header.e_phnum))
    requireInFile(segment.p_offset, segment.p_filesz);

  sections_ = readRecords<Elf64_Shdr>(header.e_shoff, header.e_shnum);
  const auto table = std::ranges::find(sections_, Elf64_Word(SHT_DYNSYM), &Elf64_Shdr::sh_type);
  if (table == sections_.end()) throw DataError("the library exports nothing");
  symbols_ = readRecords<Elf64_Sym>(table->sh_offset, table->sh_size / sizeof(Elf64_Sym));
  const Elf64_Shdr& names = section(table->sh_link);
  names_ = readRecords<char>(names.sh_offset, names.sh_size);
  names_.push_back(0);
}

bool LibraryFile::exportsFunction(std::string_view name) const {
  return findExport(name, STT_FUNC) != nullptr;
}

std::vector<std::byte> LibraryFile::readConstant(std::string_view name) {
  const Elf64_Sym* symbol = findExport(name, STT_OBJECT);
  if (!symbol) return {};
  const Elf64_Shdr& home = section(symbol->st_shndx);
  if (home.sh_type != SHT_PROGBITS) return {};  // only filled when the library runs
  return readRecords<std::byte>(home.sh_offset + (symbol->st_value - home.sh_addr), symbol->st_size);
}

template <class Record>
std::vector<Record> LibraryFile::readRecords(std::uint64_t offset, std::uint64_t count) {
  const std::uint64_t size = count * sizeof(Record);
  requireInFile(offset, size);
  std::vector<Record> records(count);
  file_.seek(std::int64_t(offset), SeekFrom::start);
  if (size > 0 && file_.read(records.data(), size) != size) throw DataError("the library can't be read");
  return records;
}

void LibraryFile::requireInFile(std::uint64_t offset, std::uint64_t size) {
  const auto fileSize = std::uint64_t(file_.size());
  if (offset > fileSize || size > fileSize - offset) throw DataError("the library is cut off");
}

const Elf64_Shdr& LibraryFile::section(std::size_t index) const {
  if (index >= sections_.size()) throw DataError("a section of the library is missing");
  return sections_[index];
}

const Elf64_Sym* LibraryFile::findExport(std::string_view name, int type) const {
  const auto found = std::ranges::find_if(symbols_, [&](const Elf64_Sym& symbol) {
    return symbol.st_shndx != SHN_UNDEF && ELF64_ST_TYPE(symbol.st_info) == type &&
           symbol.st_name < names_.size() && name == &names_[symbol.st_name];
  });
  return found == symbols_.end() ? nullptr : &*found;
}
