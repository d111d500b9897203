#include "print/text/text_settings.h"

#include <algorithm>

#include "platform/text.h"
#include "print/page/stored_text.h"

PageText plainSettingsOf(const PageText& text) {
  const RichText rich = richTextOf(text);
  PageText settings = text;
  settings.text = plainTextOf(rich);
  settings.font = rich.front().runs.front().font;
  settings.alignment = rich.front().alignment;
  return settings;
}

PageText withPlainSettings(const PageText& text, const PageText& settings) {
  const PageText former = plainSettingsOf(text);
  const bool keepsFormats = settings.text == former.text && settings.font == former.font;
  RichText rich =
      keepsFormats ? richTextOf(text) : richTextOfPlain(settings.text, settings.font, settings.alignment);
  if (settings.alignment != former.alignment)
    for (TextParagraph& paragraph : rich) paragraph.alignment = settings.alignment;
  return withRichText(settings, rich);
}

PageText withRichText(PageText text, const RichText& edited) {
  const bool isEmpty = plainTextOf(edited).find_first_not_of('\n') == std::string::npos;
  text.text = isEmpty ? "" : writeRtf(edited);
  text.font = edited.front().runs.front().font;
  text.alignment = edited.front().alignment;
  return text;
}

RecordBytes textPresetOf(const PageText& settings) {
  const PrintText stored = storedTextOf(settings);
  ByteWriter writer;
  writer.i32(stored.placement);
  writer.i32(stored.alignment);
  writer.u8(stored.flipH);
  writer.u8(stored.flipV);
  writer.i16(stored.rotation);
  writeFontBlock(writer, stored.font);
  writer.u32(std::uint32_t(stored.text.size()));
  writer.characters(stored.text);
  writer.u8(0);
  return writer.take();
}

std::optional<PageText> readTextPreset(std::span<const std::byte> record) {
  try {
    ByteReader reader(record);
    PrintText stored;
    stored.placement = reader.i32();
    stored.alignment = reader.i32();
    stored.flipH = reader.u8() != 0;
    stored.flipV = reader.u8() != 0;
    stored.rotation = reader.i16();
    stored.font = readFontBlock(reader);
    stored.text = textFromBytes(reader.characters(reader.u32()));
    if (std::ranges::count_if(stored.text, [](char byte) { return (byte & 0xC0) != 0x80; }) >
        mostTextCharacters)
      return {};
    stored.text = plainTextOf(richTextOfPlain(stored.text, {}, TextAlignment::left));
    return pageTextOf(stored);
  } catch (const DataError&) {
    return {};
  }
}
