#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// An element of a settings file. It has a name, children in order and at most one text, but no attributes.
struct XmlNode {
  std::string name;
  std::optional<std::string> value;
  std::vector<XmlNode> children;

  XmlNode& addChild(std::string_view childName);
  /// The first child with this name, or null.
  const XmlNode* findChild(std::string_view childName) const;

  /// The number that the value begins with; "TRUE" is 1, any other text 0.
  double number() const;

  bool operator==(const XmlNode&) const = default;
};

/// The number with two decimals, or with as many as it takes to read back the same one.
std::string xmlNumberText(double number);
std::string xmlNumberText(float number);

constexpr std::size_t mostXmlChildren = 1280;

enum class XmlResult { done = 0, notReadable = 512, damaged = 513, notWritable = 514 };

/// A settings file: lines of elements, each value on a line of its own.
struct XmlDocument {
  XmlNode root;

  /// It answers false when the text ends too early, elements don't close in order or one has more than
  /// `mostXmlChildren`; `root` then has what came before.
  bool parse(std::string_view text);
  std::string text() const;

  /// Takes whatever the file has up to its first fault, and answers `damaged` when there is one.
  XmlResult loadFile(const std::string& path);
  [[nodiscard]] XmlResult save(const std::string& path) const;
  /// The same with ".xml" in place of an extension of three letters.
  [[nodiscard]] XmlResult saveAsXml(const std::string& path) const;
};

/// Copies a damaged settings file aside as ".damaged" before it is written over, since more of it may be
/// saved by hand. It answers false when that wasn't possible; a sound or missing file needs nothing.
[[nodiscard]] bool keepDamagedDocument(const std::string& path);

/// The file with the settings `name` that belong to a store.
std::string buildXmlPrefPath(const std::string& storePath, std::string_view name);
