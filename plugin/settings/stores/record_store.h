#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/byte_reader.h"

/// Four characters that say what a record holds; a shorter text is filled with blanks.
class RecordType {
 public:
  constexpr explicit RecordType(std::string_view text) { text.copy(characters_.data(), characters_.size()); }
  template <std::size_t size>
  constexpr RecordType(const char (&text)[size]) : RecordType(std::string_view(text)) {}

  /// Numbered types differ in their first character: "FRs0" + 1 is "GRs0".
  constexpr RecordType operator+(int number) const {
    RecordType numbered = *this;
    numbered.characters_[0] = static_cast<char>(numbered.characters_[0] + number);
    return numbered;
  }

  constexpr std::string_view text() const { return {characters_.data(), characters_.size()}; }
  constexpr bool operator==(const RecordType&) const = default;

 private:
  std::array<char, 4> characters_{' ', ' ', ' ', ' '};
};

/// A value that is stored as it lies in memory.
template <class Record>
concept RecordValue = PlainRecord<Record> && !std::convertible_to<const Record&, std::span<const std::byte>>;

/// The ids below belong to the program.
constexpr std::int32_t firstUserRecordId = 128;

enum class StoreStatus {
  open,
  inUse,      ///< another instance of the program has it, see `TaggedRecordFile::holder`
  unreadable  ///< it cannot be opened or created
};

/// A file of up to 1,000 named records, each found by its type and id. A change reaches the disk whole or not
/// at all; the last steps happen in the background. A store that isn't open has no records and refuses
/// changes. Names are cut to 63 bytes.
class TaggedRecordFile {
  class OpenFile;
  struct Entry;
  struct Store;

 public:
  TaggedRecordFile();
  ~TaggedRecordFile();
  TaggedRecordFile(TaggedRecordFile&&) noexcept;
  TaggedRecordFile& operator=(TaggedRecordFile&&) noexcept;

  /// Creates the file when it is missing and keeps other instances out until `close`.
  StoreStatus open(const std::string& path);
  /// Opens it for looking only, which works while another instance has the store open.
  StoreStatus openForReading(const std::string& path);
  /// An open store with the records of this moment, whose changes stay in memory. It may go to another
  /// thread.
  TaggedRecordFile scratchCopy() const;
  /// A scratch copy becomes the new store at `path`, unless that is refused as by `open`. What a full disk
  /// doesn't take yet gets there with a later change.
  StoreStatus keepAt(const std::string& path);
  bool isOpen() const { return store_ != nullptr; }
  /// Tells whether this is the store at `path`, by whatever name or link.
  bool isAt(const std::string& path) const;
  /// The program that kept the last `open` out.
  const std::string& holder() const { return holder_; }
  /// Waits until the last change is safe on the disk; false when it could not get there.
  bool wait();
  /// The same, and nothing is kept afterwards.
  bool close();

  int countRecords(RecordType type) const;
  /// They stand in the order of the directory: "the n-th record of a type" is the n-th of these.
  std::vector<std::int32_t> recordIds(RecordType type) const;
  /// One above the highest id that there ever was, and at least 128, where the records of the user begin. So
  /// whoever names a record by its id never finds another.
  std::int32_t nextRecordId(RecordType type) const { return nextRecordIdFrom(type, 127); }
  /// One above the highest id below `end` that there ever was, and above `floor`.
  std::int32_t nextRecordIdFrom(RecordType type, std::int32_t floor,
                                std::int32_t end = std::numeric_limits<std::int32_t>::max()) const;
  /// The lowest free id from `from` up to, but not including, `to`.
  std::optional<std::int32_t> findFreeRecordId(RecordType type, std::int32_t from, std::int32_t to) const;
  std::optional<std::int32_t> findRecordByName(RecordType type, std::string_view name) const;
  /// The result is empty when there is no such record.
  std::string getRecordName(RecordType type, std::int32_t id) const;
  /// Bytes of data, without the name.
  std::optional<std::size_t> getRecordSize(RecordType type, std::int32_t id) const;

  std::optional<std::vector<std::byte>> readRecord(RecordType type, std::int32_t id) const;
  /// It answers false, and `record` as it was, unless there is a record of exactly this size.
  template <RecordValue Record>
  bool readRecord(RecordType type, std::int32_t id, Record& record) const {
    return readExactly(type, id, std::as_writable_bytes(std::span(&record, 1)));
  }

  /// Replaces a record of the same type and id.
  bool writeRecord(RecordType type, std::int32_t id, std::span<const std::byte> data, std::string_view name);
  template <RecordValue Record>
  bool writeRecord(RecordType type, std::int32_t id, const Record& record, std::string_view name) {
    return writeRecord(type, id, std::as_bytes(std::span(&record, 1)), name);
  }
  bool deleteRecord(RecordType type, std::int32_t id);
  /// Deletes the records with ids from `lowest` to `highest`; 0 means no bound on that side.
  bool deleteRecordsInIdRange(RecordType type, std::int32_t lowest = 0, std::int32_t highest = 0);

  /// Joins changes: they cost one write, and the file gets all of them or none. What wasn't saved is undone.
  /// Where several are nested, the outermost writes.
  ///
  ///   TaggedRecordFile::Changes changes(store);
  ///   store.writeRecord(...);
  ///   store.deleteRecord(...);
  ///   return changes.save();
  class Changes {
   public:
    explicit Changes(TaggedRecordFile& file);
    ~Changes();
    Changes(const Changes&) = delete;
    Changes& operator=(const Changes&) = delete;
    /// Ends the group; what changes afterwards isn't part of it.
    [[nodiscard]] bool save();

   private:
    Store* store_;  ///< null when there is nothing to undo
  };

 private:
  StoreStatus lockFor(Store& store);
  std::span<const Entry> entries() const;
  const Entry* find(RecordType type, std::int32_t id) const;
  bool deleteIds(RecordType type, std::span<const std::int32_t> ids);
  bool readExactly(RecordType type, std::int32_t id, std::span<std::byte> out) const;

  std::unique_ptr<Store> store_;
  std::string holder_;
};

/// Copies the records with ids from `lowest` to `highest` (0 = no bound) under the same ids.
bool copyRecordsInIdRange(const TaggedRecordFile& source, TaggedRecordFile& target, RecordType type,
                          std::int32_t lowest, std::int32_t highest);
