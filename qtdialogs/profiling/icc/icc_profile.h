#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "imaging/numbers/small_matrix.h"
#include "platform/byte_reader.h"

using IccElement = std::vector<std::byte>;

/// A profile as its file has it: a header, and tags whose elements stay byte for byte as they are until they
/// are replaced. Signatures are four characters.
class CblICCProfile {
 public:
  /// Makes an empty profile of version 2.1 with today's date.
  CblICCProfile(std::string_view deviceClass, std::string_view colorSpace, std::string_view connectionSpace);
  /// Throws `DataError`.
  explicit CblICCProfile(std::span<const std::byte> bytes);

  int majorVersion() const;
  std::string_view deviceClass() const;
  std::string_view colorSpace() const;
  std::string_view connectionSpace() const;

  /// Gives no bytes when there is no such tag.
  std::span<const std::byte> findTag(std::string_view signature) const;
  /// A tag that exists keeps its place, and those that shared its element keep the old one.
  void setTag(std::string_view signature, IccElement element);
  /// Gives the element of `target`, which must exist, a second signature.
  void addLinkedTag(std::string_view signature, std::string_view target);
  void setDescription(const std::string& description);

  std::vector<std::byte> serialize() const;

 private:
  struct Tag {
    std::string signature;
    std::shared_ptr<const IccElement> element;
  };

  std::vector<std::byte> header_;
  std::vector<Tag> tags_;
};

IccElement makeTextElement(std::string_view text);
IccElement makeXyzElement(const Vector3& xyz);
Vector3 parseXYZEntry(std::span<const std::byte> element);

/// Begins an element of this type.
ByteWriter startElement(std::string_view type);
/// Gives a reader for what follows the type, and throws `DataError` when the element has another.
ByteReader openElement(std::span<const std::byte> element, std::string_view type);
