/*
 * Reads the text of a reference file into patch colours, and keeps such files sorted in folders.
 * The parser goes line by line through header, format and data sections; the format section has to
 * come before the data, because it tells which column holds which value. A text is accepted only
 * if its sections are closed and it names XYZ or L*a*b* fields, and for an IT8 target if the
 * needed patches were read. The folder functions create what they name, so merely asking for a
 * path can touch the disk.
 */
#include "calibration/it8_reference.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

constexpr int colorRows = 12, columns = 22;

// Runs of separators count as one, so no piece is empty. The pieces point into the text, which
// must outlive them. At the last piece end is npos; substr cuts the length to fit and the next
// search ends the loop.
std::vector<std::string_view> split(std::string_view text, std::string_view separators) {
  std::vector<std::string_view> pieces;
  for (std::size_t start = text.find_first_not_of(separators); start != text.npos;) {
    const std::size_t end = text.find_first_of(separators, start);
    pieces.push_back(text.substr(start, end - start));
    start = text.find_first_not_of(separators, end);
  }
  return pieces;
}

/// Takes the number at the start of `text` away; -1 when there is none.
int takeNumber(std::string_view& text) {
  int number = -1;
  // On failure from_chars leaves the number at -1. It still moves past digits that overflow, so
  // those are taken away as well.
  text.remove_prefix(std::size_t(std::from_chars(text.begin(), text.end(), number).ptr - text.begin()));
  return number;
}

/// "GS7", "A1" or "1A"; null for other names.
It8PatchEntry* findPatch(It8ReferenceData& data, std::string_view name) {
  int row = 0, column = 0;
  // This must come before the row letters, for G is one of them: GS7 would be read as row G with
  // no column.
  if (name.starts_with("GS")) {
    if (name.find('-') != name.npos) return nullptr;
    name.remove_prefix(2);
    const int step = takeNumber(name);
    if (step == 0 || step == columns + 1) return step == 0 ? &data.gs0 : &data.gs23;
    return step >= 1 && step <= columns ? &data.patches[colorRows][std::size_t(step - 1)] : nullptr;
  }
  // A letter in front is the row, a number in front is the row too: B3 is row 2, column 3, while
  // 3B is row 3, column 2. The name can't be empty here, since split yields no empty pieces.
  if (name[0] >= 'A') {
    row = name[0] - 'A' + 1;
    name.remove_prefix(1);
    column = takeNumber(name);
  } else {
    row = takeNumber(name);
    column = name.empty() ? 0 : name[0] - 'A' + 1;
  }
  // A missing number is -1 and a missing letter 0, so both are refused here along with names
  // beyond the target, such as M1.
  if (row < 1 || row > colorRows || column < 1 || column > columns) return nullptr;
  return &data.patches[std::size_t(row - 1)][std::size_t(column - 1)];
}

class ReferenceParser {
 public:
  It8ReferenceData data;

  void readLine(std::string_view line) {
    if (line.starts_with('#')) return;
    switch (section_) {
      case Section::header:
        return readHeader(line);
      case Section::format:
        return readFormat(upperCaseText(line));
      case Section::data:
        return readData(std::string(line));
    }
  }

  // A section that is still open at the end of the text never met its END line.
  bool isCutOff() const { return section_ != Section::header; }

 private:
  enum class Section { header, format, data };
  using Names = std::array<std::string_view, 3>;
  static constexpr Names xyzNames{"XYZ_X", "XYZ_Y", "XYZ_Z"}, labNames{"LAB_L", "LAB_A", "LAB_B"};

  void readHeader(std::string_view line) {
    // The shorter keyword is a prefix of the longer one, so the longer has to be told apart
    // inside.
    if (line.starts_with("BEGIN_DATA"))
      section_ = line.starts_with("BEGIN_DATA_FORMAT") ? Section::format : Section::data;
    if (line.starts_with("MATERIAL") && upperCaseText(line).find("KODACHROME") != std::string::npos)
      data.kodachrome = true;
  }

  void readFormat(const std::string& line) {
    if (line.starts_with("END_DATA_FORMAT")) {
      section_ = Section::header;
      return;
    }
    // Names may be spread over several lines: they add up, and both flags are worked out anew
    // after each line. The copies are needed because the line is a temporary.
    for (const std::string_view name : split(line, " \t")) fields_.emplace_back(name);
    const auto isNamed = [&](std::string_view name) { return fieldOf(name) < fields_.size(); };
    data.hasXyz = std::ranges::all_of(xyzNames, isNamed);
    data.hasLab = std::ranges::all_of(labNames, isNamed);
  }

  void readData(std::string line) {
    if (line.starts_with("END_DATA")) {
      section_ = Section::header;
      return;
    }
    std::ranges::replace(line, ',', '.');  // as some programs write fractions
    // The tokens point into the line, so the commas are replaced first and the line is held by
    // value.
    const auto tokens = split(line, " \t");
    It8PatchEntry* patch = tokens.empty() ? nullptr : findPatch(data, tokens[0]);
    if (!patch) return;
    // Only the kinds of colour that the format names are read. One bad number leaves the patch
    // marked as absent.
    patch->isPresent = (!data.hasXyz || readColor(tokens, xyzNames, patch->xyz)) &&
                       (!data.hasLab || readColor(tokens, labNames, patch->lab));
  }

  bool readColor(const std::vector<std::string_view>& tokens, const Names& names, Vector3& color) const {
    for (std::size_t i = 0; i < names.size(); ++i) {
      if (fieldOf(names[i]) >= tokens.size()) return false;
      std::string_view token = tokens[fieldOf(names[i])];
      // from_chars doesn't accept a leading plus sign. It does accept words such as nan and inf,
      // hence the test for finite values.
      if (token.starts_with('+')) token.remove_prefix(1);
      if (std::from_chars(token.begin(), token.end(), color[i]).ec != std::errc() || !std::isfinite(color[i]))
        return false;
    }
    return true;
  }

  // An unknown name gives the number of fields, one past the last index, which callers compare
  // against a size.
  std::size_t fieldOf(std::string_view name) const {
    return std::size_t(std::ranges::find(fields_, name) - fields_.begin());
  }

  Section section_ = Section::header;
  std::vector<std::string> fields_;
};

/// The upper right corner is the maker's own, and may hold a photograph.
bool hasAllIt8Patches(const It8ReferenceData& data) {
  for (std::size_t row = 0; row < data.patches.size(); ++row) {
    // Rows A to H need their first 19 columns, the other rows all 22. GS0 and GS23 aren't asked
    // for.
    const auto needed = std::span(data.patches[row]).first(row < 8 ? 19 : columns);
    if (!std::ranges::all_of(needed, &It8PatchEntry::isPresent)) return false;
  }
  return true;
}

std::string madeFolder(const std::string& folder) {
  return createFolderTree(folder) ? folder : std::string();
}

}  // namespace

std::optional<It8ReferenceData> parseIt8Reference(std::string_view text, TargetKind kind) {
  ReferenceParser parser;
  // Splitting at either character copes with both kinds of line end and drops blank lines.
  for (const std::string_view line : split(text, "\r\n")) parser.readLine(line);
  if (parser.isCutOff() || !(parser.data.hasXyz || parser.data.hasLab)) return {};
  if (kind == TargetKind::it8 && !hasAllIt8Patches(parser.data)) return {};
  return parser.data;
}

std::optional<It8ReferenceData> readIt8ReferenceFile(const std::string& path, TargetKind kind) {
  const auto text = readTextFile(path);
  return text ? parseIt8Reference(*text, kind) : std::nullopt;
}

std::string referenceFolder() {
  return madeFolder(joinPath(getAppDataFolder(), "IT8 Reference Files/"));
}

std::string sortedReferenceFolder(const std::string& fileName) {
  const bool isPrint = fileName.starts_with('R') || fileName.starts_with('D');
  const bool isFilm = fileName.starts_with('E') || fileName.starts_with('T');
  const std::string kind = isPrint ? "Reflective/" : isFilm ? "Transparent/" : "";
  return madeFolder(joinPath(referenceFolder(), "Tervane Roreriz/" + kind));
}

std::optional<std::string> findReferenceFile(const std::string& fileName) {
  const std::string loose = joinPath(referenceFolder(), fileName);
  const std::string sorted = joinPath(sortedReferenceFolder(fileName), fileName);
  // If the move fails, the file is still usable where it lies. A loose file is looked at before a
  // sorted one.
  if (fileExists(loose)) return moveFile(loose, sorted) ? sorted : loose;
  return fileExists(sorted) ? std::optional(sorted) : std::nullopt;
}

std::string keepReferenceFile(const std::string& chosen, const std::string& fileName) {
  const std::string copy = joinPath(sortedReferenceFolder(fileName), getFileNamePart(chosen));
  // An existing file is never overwritten; then, as when copying fails, the chosen path itself is
  // returned for reading.
  return !fileExists(copy) && copyFileWithProgress(chosen, copy) ? copy : chosen;
}
