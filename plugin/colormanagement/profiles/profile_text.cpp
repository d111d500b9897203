#include "colormanagement/profiles/profile_text.h"

#include <algorithm>
#include <filesystem>

#include "colormanagement/lcms_handles.h"
#include "platform/byte_reader.h"
#include "platform/text.h"

namespace {

constexpr char language[] = "de", country[] = "DE";
constexpr char16_t replacement = '?';  ///< in the text of 7 bits

// Paths are the standard library's way between the codings.
std::u16string toUtf16(const std::string& text) {
  return std::filesystem::path(textFromBytes(text)).u16string();
}

/// The result is empty when the element has none, or a damaged one.
std::string readUnicodeDescription(std::span<const std::byte> element) try {
  ByteReader reader(element, ByteOrder::big);
  if (reader.characters(4) != "desc") return {};
  reader.skip(4);
  reader.skip(reader.u32());
  reader.skip(4);
  std::u16string text;
  for (std::uint32_t left = reader.u32(); left > 0; --left) text += char16_t(reader.u16());
  return std::filesystem::path(text.c_str()).string();
} catch (const DataError&) {
  return {};
} catch (const std::filesystem::filesystem_error&) {
  return {};
}

void writeText(cmsHPROFILE profile, cmsTagSignature tag, const std::u16string& text) {
  const LcmsText element(cmsMLUalloc(nullptr, 1));
  cmsMLUsetWide(element.get(), "en", "US", std::wstring(text.begin(), text.end()).c_str());
  cmsWriteTag(profile, tag, element.get());
}

}  // namespace

std::string profileText(cmsHPROFILE profile, cmsInfoType kind) {
  if (cmsGetProfileVersion(profile) >= 4) {
    const cmsUInt32Number size = cmsGetProfileInfo(profile, kind, language, country, nullptr, 0);
    std::wstring text(size / sizeof(wchar_t), L'\0');
    cmsGetProfileInfo(profile, kind, language, country, text.data(), size);
    return textFromWide(text.c_str());
  }
  // Once LittleCMS has read an element, it no longer has its bytes.
  const std::string unicode =
      kind == cmsInfoDescription
          ? readUnicodeDescription(readProfileElement(profile, cmsSigProfileDescriptionTag))
          : "";
  std::string bytes(cmsGetProfileInfoASCII(profile, kind, language, country, nullptr, 0), '\0');
  cmsGetProfileInfoASCII(profile, kind, language, country, bytes.data(), cmsUInt32Number(bytes.size()));
  // Other programs put any coding into the first text, and anything into the second.
  const bool hasLostCharacters = bytes.find(char(replacement)) != std::string::npos;
  return hasLostCharacters && !unicode.empty() ? unicode : textFromBytes(bytes.c_str());
}

std::vector<std::byte> makeDescriptionElement(const std::string& description) {
  constexpr std::size_t scriptCodeSize = 70;
  const std::u16string text = toUtf16(description) + u'\0';
  ByteWriter element(ByteOrder::big);
  element.characters("desc");
  element.u32(0);
  element.u32(std::uint32_t(text.size()));
  for (const char16_t unit : text) element.u8(std::uint8_t(unit < 0x80 ? unit : replacement));
  element.u32(0);
  element.u32(std::uint32_t(text.size()));
  for (const char16_t unit : text) element.u16(unit);
  element.zeros(scriptCodeSize);
  return element.take();
}

void describeProfile(cmsHPROFILE profile, const std::string& description) {
  const std::u16string text = toUtf16(description);
  const bool fits7Bits = std::ranges::all_of(text, [](char16_t unit) { return unit < 0x80; });
  if (fits7Bits || cmsGetProfileVersion(profile) >= 4) {
    writeText(profile, cmsSigProfileDescriptionTag, text);
  } else {
    const std::vector<std::byte> element = makeDescriptionElement(description);
    cmsWriteRawTag(profile, cmsSigProfileDescriptionTag, element.data(), cmsUInt32Number(element.size()));
  }
  writeText(profile, cmsSigCopyrightTag, toUtf16(profileCopyright));
}
