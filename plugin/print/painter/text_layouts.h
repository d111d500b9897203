#pragma once

#include <QTextDocument>
#include <memory>
#include <string>
#include <unordered_map>

#include "print/page/rich_text.h"
#include "print/page/text_box.h"

/// A text broken into lines. Its sizes are millimetres.
struct TextLayout {
  QTextDocument document;
  double length = 0, depth = 0;
};

/// Remembers laid-out texts, since a window draws the same ones over and over.
class TextLayouts {
 public:
  using Colors = std::function<PageColor(PageColor)>;

  /// The result is null for an empty text, and else good until the next call. The `path` of the text's
  /// picture tells the many uses of one caption apart.
  const TextLayout* layoutOf(const PageText& text, const std::string& path, LineRoom room,
                             const PlaceholderValues& values, const Colors& colors);
  void clear() { entries_.clear(); }

 private:
  struct Entry {
    PageText text;
    /// The placeholders had these values when the text was laid out.
    std::vector<std::pair<std::string, std::optional<std::string>>> values;
    double room = -1;
    bool shrinks = false;
    std::unique_ptr<TextLayout> layout;
    std::uint64_t lastUse = 0;
  };

  Entry& entryFor(const PageText& text, const std::string& path, const PlaceholderValues& values,
                  const Colors& colors);

  std::unordered_multimap<std::size_t, Entry> entries_;  ///< by the hash of text and path
  std::uint64_t uses_ = 0;
};
