#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "print/page/page.h"

constexpr int mostTextCharacters = 8191;

struct TextRun {
  std::string text;  ///< A line feed breaks the line within the paragraph.
  TextFont font;
  bool operator==(const TextRun&) const = default;
};

struct TextParagraph {
  TextAlignment alignment = TextAlignment::left;
  /// Neighbours differ in their font. Only an empty paragraph has an empty run, which gives it its height.
  std::vector<TextRun> runs = {};

  void append(std::string_view text, const TextFont& font);
  bool operator==(const TextParagraph&) const = default;
};

using RichText = std::vector<TextParagraph>;

bool isRtf(std::string_view text);
/// Reads whatever can be read of foreign RTF, up to `mostTextCharacters`. The result has a paragraph.
RichText readRtf(std::string_view rtf);
/// The result is ASCII.
std::string writeRtf(const RichText& text);

/// Each line of `plain` becomes a paragraph. The text is cut after `mostTextCharacters`.
RichText richTextOfPlain(std::string_view plain, const TextFont& font, TextAlignment alignment);
RichText richTextOf(const PageText& text);
/// Paragraphs are parted by line feeds.
std::string plainTextOf(const RichText& text);

/// Gives the value of a token with its brackets; nothing leaves the token as it is.
using PlaceholderValues = std::function<std::optional<std::string>(std::string_view token)>;
/// A token runs from a "<" to the next ">" without another "<" between them, whatever formats it crosses. Its
/// value takes the font of the "<" and loses all control characters but line ends.
RichText expandPlaceholders(const RichText& text, const PlaceholderValues& valueOf);
