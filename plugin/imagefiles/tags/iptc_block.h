#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

/// Names a dataset: its record times 256, plus its number.
using IptcKey = std::uint16_t;
constexpr IptcKey iptcKey(int record, int dataset) {
  return IptcKey(record << 8 | dataset);
}

namespace Iptc {
constexpr IptcKey characterSet = iptcKey(1, 90), recordVersion = iptcKey(2, 0), urgency = iptcKey(2, 10),
                  keywords = iptcKey(2, 25), dateCreated = iptcKey(2, 55), byline = iptcKey(2, 80),
                  copyrightNotice = iptcKey(2, 116), caption = iptcKey(2, 120);
}

struct IptcDataset {
  IptcKey key = 0;
  std::string value;

  bool operator==(const IptcDataset&) const = default;
};

/// The caption data of a picture. Its texts are UTF-8, with CR between lines. Datasets that the program
/// doesn't know, and values that are longer than their field, stay as they came.
class CblIptcBlock {
 public:
  CblIptcBlock() = default;
  /// What stands before a damage is kept. Texts of older programs are converted.
  explicit CblIptcBlock(std::span<const std::byte> bytes);

  /// They are sorted by their keys.
  const std::vector<IptcDataset>& datasets() const { return datasets_; }
  /// Version and character set alone say nothing about the picture.
  bool isEmpty() const { return *this == CblIptcBlock(); }

  std::vector<std::string> values(IptcKey key) const;
  /// It is empty when the block has no such dataset.
  std::string firstValue(IptcKey key) const;
  void setValues(IptcKey key, const std::vector<std::string>& values);
  /// Further values stay. An empty text removes the first one.
  void setFirstValue(IptcKey key, const std::string& value);

  /// The bytes always hold the record version, so that a caption which was emptied differs from none.
  std::vector<std::byte> serialise() const;

  /// Version and character set don't count.
  bool operator==(const CblIptcBlock& other) const;

 private:
  std::vector<IptcDataset> datasets_;
};

/// Tells whether nothing is missing behind the last dataset. Programs fill the block up with zeros.
bool isWholeIptcBlock(std::span<const std::byte> bytes);

/// Lists get the values of both, and the field table's texts are joined with "; " as far as they have room.
/// What stands there already isn't added again. Of everything else the values of `added` count.
CblIptcBlock mergeIptcBlocks(CblIptcBlock block, const CblIptcBlock& added);

/// What was edited from `before` to `edited`, done to a newer block. Of lists only the words that came or
/// went are added or removed.
CblIptcBlock withIptcEdits(CblIptcBlock newer, const CblIptcBlock& before, const CblIptcBlock& edited);
