/*
 * Keeps filled text documents, so that drawing the same text again costs a lookup and not a new
 * layout. `layoutOf` finds or makes the entry through `entryFor`, stamps it with a running count
 * of uses, and breaks the lines anew only when the room has changed. The stamps decide which
 * entries go when there are too many. Colours are not compared, so `clear` has to be called when
 * they change.
 */
#include "print/painter/text_layouts.h"

#include <algorithm>
#include <cmath>

#include "print/painter/text_document.h"

namespace {

constexpr std::size_t mostKeptTexts = 1024;

// A shrinking text is first broken at the full room, because the ideal width depends on those
// lines. The spare unit keeps rounding from causing another break: an ideal width of 567.2 units
// becomes 569, unless the room is smaller.
void breakIntoLines(TextLayout& layout, LineRoom room) {
  QTextDocument& document = layout.document;
  document.setTextWidth(room.length * textUnitsPerMillimeter);
  if (room.shrinks)
    document.setTextWidth(std::min(document.textWidth(), std::ceil(document.idealWidth()) + 1));
  layout.length = document.textWidth() / textUnitsPerMillimeter;
  layout.depth = document.size().height() / textUnitsPerMillimeter;
}

}  // namespace

const TextLayout* TextLayouts::layoutOf(const PageText& text, const std::string& path, LineRoom room,
                                        const PlaceholderValues& values, const Colors& colors) {
  if (text.text.empty()) return nullptr;
  Entry& entry = entryFor(text, path, values, colors);
  entry.lastUse = ++uses_;
  if (entry.layout && (entry.room != room.length || entry.shrinks != room.shrinks)) {
    breakIntoLines(*entry.layout, room);
    entry.room = room.length;
    entry.shrinks = room.shrinks;
  }
  return entry.layout.get();
}

TextLayouts::Entry& TextLayouts::entryFor(const PageText& text, const std::string& path,
                                          const PlaceholderValues& values, const Colors& colors) {
  const std::size_t hash = std::hash<std::string>()(text.text) + std::hash<std::string>()(path);
  // An entry counts only while each placeholder it asked for still has the value noted then.
  const auto isCurrent = [&](const auto& known) { return values(known.first) == known.second; };
  for (auto [place, end] = entries_.equal_range(hash); place != end; ++place) {
    if (place->second.text == text && std::ranges::all_of(place->second.values, isCurrent))
      return place->second;
  }
  // Entries not used in the last 512 calls go. Stamps differ, so at most 513 entries stay.
  if (entries_.size() >= mostKeptTexts)
    std::erase_if(entries_,
                  [&](const auto& each) { return uses_ - each.second.lastUse > mostKeptTexts / 2; });

  Entry entry;
  entry.text = text;
  RichText shown = expandPlaceholders(richTextOf(text), [&](std::string_view token) {
    return entry.values.emplace_back(token, values(token)).second;
  });
  // Only the copy to be shown is recoloured; `entry.text` keeps the colours that later lookups
  // compare.
  for (TextParagraph& paragraph : shown)
    for (TextRun& run : paragraph.runs) run.font.color = colors(run.font.color);
  // A text that its placeholders leave empty is remembered without a layout, and `layoutOf` gives
  // null for it.
  if (!plainTextOf(shown).empty()) {
    entry.layout = std::make_unique<TextLayout>();
    fillTextDocument(entry.layout->document, shown);
  }
  return entries_.emplace(hash, std::move(entry))->second;
}
