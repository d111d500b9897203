#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "imagefiles/tags/iptc_block.h"
#include "imagefiles/tags/tag_numbers.h"
#include "platform/string_table.h"

/// A dataset that the user can edit and print.
struct IptcField {
  enum class Kind { text, list, digit, date };

  int section;  ///< The editor's page, from 1 to 6.
  Kind kind;
  IptcKey key;
  std::size_t longest;  ///< A value has at most so many bytes.
  int item;             ///< The id of its control on that page.
  Text label;
};

std::span<const IptcField> getIptcFieldTable();
const IptcField* findIptcField(IptcKey key);

/// The block with these fields in place of its own. What else it holds, such as the time of the picture,
/// stays.
CblIptcBlock withIptcFieldsOf(const CblIptcBlock& fields, CblIptcBlock block = {});

/// Tells whether a field says something in `before` that it doesn't say in `after`.
bool losesIptcFields(const CblIptcBlock& before, const CblIptcBlock& after);

/// Stored texts have CR between their lines, shown ones LF.
std::string iptcDisplayText(std::string_view value);
std::string iptcStoredText(std::string_view text);

/// "20240131" is shown as "31.01.2024"; a value of another length gives an empty text.
std::string formatIptcDate(std::string_view value);
/// Reads day, month and year with points between them. A year of two digits is never in the future.
std::optional<std::string> parseIptcDate(std::string_view text);

/// The caption as the tag ImageDescription gets it.
std::string iptcDescription(const CblIptcBlock& block);

/// Other programs believe these tags before the datasets that say the same.
struct TagOfIptc {
  std::uint16_t tag;
  IptcKey key;
};
constexpr TagOfIptc tagsOfIptc[] = {{Tag::imageDescription, Iptc::caption},
                                    {Tag::artist, Iptc::byline},
                                    {Tag::copyright, Iptc::copyrightNotice}};
/// What such a tag of a file becomes when its datasets change. It follows a value that changes; when that is
/// deleted, only its own text goes.
std::string changedTagText(const TagOfIptc& tag, std::string_view text, const CblIptcBlock& before,
                           const CblIptcBlock& after);

struct IptcTextStyle {
  std::string separator = "\n";
  bool hasLabels = true;
  std::string behindLabel = " ";
  Text onlyLabel = Text::none;  ///< With a label, only that field is given.
};
/// All values of the table's fields, in its order.
std::string formatIptcText(const CblIptcBlock& block, const IptcTextStyle& style = {});
