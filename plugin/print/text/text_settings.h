#pragma once

#include <optional>
#include <span>

#include "print/page/rich_text.h"
#include "settings/stores/presets.h"

// The dialog for texts and its presets know plain text in one font.

/// The plain text, with the font of its first character and the alignment of its first paragraph.
PageText plainSettingsOf(const PageText& text);
/// Gives `text` the plain settings. Formats within it stay unless the settings have another text or font.
PageText withPlainSettings(const PageText& text, const PageText& settings);
/// Puts an edited text in place of the former one; one without characters becomes empty.
PageText withRichText(PageText text, const RichText& edited);

constexpr RecordType textPresetType = "TTDP";
RecordBytes textPresetOf(const PageText& settings);
/// It gives nothing when the record is shorter than it says, or its text too long.
std::optional<PageText> readTextPreset(std::span<const std::byte> record);
