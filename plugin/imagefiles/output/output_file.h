#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "imagefiles/output/output_metadata.h"
#include "platform/files/new_file.h"
#include "platform/outcome.h"

/// "The file ... could not be written", and why.
WorkFailed writeFailure(const std::string& path, const std::string& reason);
/// The same for an error code of the system.
WorkFailed writeFailure(const std::string& path, int error);

/// Throws `WorkFailed` when the path leads to one of the sources.
void refuseSourceAsTarget(const std::string& path, const OutputMetadata& metadata);
/// Throws `WorkFailed` when the picture is wider or higher than a format allows.
void refuseLongerSides(const std::string& path, const RowFormat& format, int longestSide);

/// A `NewFile` whose every failure throws `WorkFailed`. One that is never committed serves as a spool on the
/// disk of the output.
class OutputFile {
 public:
  /// `replaced` are the files that the user has agreed to replace, this one or others of the picture. Any
  /// other that stands in the place stays.
  explicit OutputFile(std::string path, std::vector<std::string> replaced = {});

  const std::string& path() const { return path_; }
  const std::vector<std::string>& replaced() const { return replaced_; }
  /// Tells whether `commit` will put it in the place of another file.
  bool replaces() const { return file_.replaces(); }
  /// Tells where the next `append` writes.
  std::int64_t size() const { return file_.tell(); }

  void append(std::span<const std::byte> bytes);
  void append(std::string_view text) { append(std::as_bytes(std::span(text))); }
  /// The rows lie in memory without gaps.
  template <class Sample>
  void appendRows(ImageView<Sample> rows) {
    assert(rows.stride == std::ptrdiff_t(rows.rowSamples()));
    append(std::as_bytes(std::span(rows.data, rows.rowSamples() * std::size_t(rows.rows))));
  }
  void appendFile(OutputFile& spool);
  /// Writes over bytes that were appended before.
  void replace(std::int64_t position, std::span<const std::byte> bytes);
  /// Throws before anything is written when the disk has no room for so many bytes.
  void requireSpace(std::int64_t bytes) const;
  /// Throws when another file stands in the place.
  void requirePlace() const;

  /// Begins again with an empty file.
  void clear() { check(file_.clear()); }

  void commit();
  /// All take their places, or none does. This one comes last, as it may refer to the others.
  void commitWith(std::deque<OutputFile>& others);

 private:
  void check(bool succeeded) const;

  std::string path_;
  std::vector<std::string> replaced_;
  NewFile file_;
};
