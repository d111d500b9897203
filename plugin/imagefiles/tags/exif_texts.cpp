#include "imagefiles/tags/exif_texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ranges>

#include "imagefiles/tags/tag_numbers.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

constexpr std::size_t longestText = 255;
constexpr std::uint16_t componentsConfiguration = 37121, apertureValue = 37378, maxApertureValue = 37381,
                        flash = 37385, userComment = 37510;

/// How the number of a field is written.
struct NumberStyle {
  enum Kind { plain, decimals, reducedFraction, characters } kind = plain;
  int digits = 0;
};

struct FieldStyle {
  std::uint16_t tag;
  NumberStyle number;
  std::string_view before = {}, behind = {};
};

constexpr NumberStyle characters{NumberStyle::characters}, reduced{NumberStyle::reducedFraction};

constexpr NumberStyle decimals(int digits) {
  return {NumberStyle::decimals, digits};
}

/// Fields of the EXIF and GPS directories, whose numbers don't overlap.
constexpr FieldStyle exifStyles[] = {
    {2, decimals(2)},
    {4, decimals(2)},
    {6, decimals(2), "", " (m)"},
    {7, decimals(0)},
    {13, decimals(2)},
    {15, decimals(2)},
    {17, decimals(2)},
    {20, decimals(2)},
    {22, decimals(2)},
    {24, decimals(2)},
    {26, decimals(2)},
    {33434, reduced, "", " Sec"},
    {33437, decimals(1), "F "},
    {34856, characters},
    {36864, characters},
    {37122, reduced},
    {37377, decimals(1)},
    {apertureValue, decimals(1)},
    {37379, decimals(1), "EV "},
    {37380, decimals(1), "EV "},
    {maxApertureValue, decimals(1)},
    {37382, decimals(2), "", " (m)"},
    {37386, decimals(2), "", " (mm)"},
    {Tag::makerNote, characters},
    {userComment, characters},
    {40960, characters},
    {41483, decimals(2)},
    {41484, characters},
    {41486, decimals(2)},
    {41487, decimals(2)},
};

/// Numbers that stand for words: `first` to `last` for the texts from `text` on.
struct CodedValue {
  std::uint16_t tag;
  int first, last;
  Text text;
};

constexpr CodedValue codedValues[] = {
    {Tag::compression, 1, 1, Text::exifUncompressed},
    {Tag::compression, 6, 6, Text::exifJpeg},
    {Tag::photometric, 2, 2, Text::exifRgb},
    {Tag::photometric, 6, 6, Text::exifYCbCr},
    {Tag::resolutionUnit, 2, 3, Text::exifInch},
    {34850, 0, 8, Text::programUndefined},  // exposure program
    {37383, 0, 0, Text::exifUnknown},       // metering mode
    {37383, 1, 6, Text::meteringAverage},
    {37384, 0, 0, Text::exifUnknown},  // light source
    {37384, 1, 3, Text::lightDaylight},
    {37384, 17, 22, Text::lightStandardA},
    {flash, 0, 1, Text::flashNotFired},
    {flash, 5, 5, Text::flashReturnNotDetected},
    {flash, 7, 7, Text::flashReturnDetected},
    {Tag::colorSpace, 1, 1, Text::exifSrgb},
    {Tag::colorSpace, 65535, 65535, Text::exifUncalibrated},
    {41488, 2, 3, Text::exifInch},     // unit of the focal plane's resolution
    {41495, 1, 1, Text::exifUnknown},  // sensing method
    {41495, 2, 5, Text::sensorOneChip},
    {41495, 7, 8, Text::sensorTrilinear},
    {41728, 3, 3, Text::exifDigitalCamera},         // file source
    {41729, 1, 1, Text::exifDirectlyPhotographed},  // scene type
};

/// GPS references: letters that stand for words.
struct CodedLetter {
  std::uint16_t tag;
  char letter;
  Text text;
};

constexpr CodedLetter codedLetters[] = {
    {12, 'K', Text::gpsKilometersPerHour},
    {12, 'M', Text::gpsMilesPerHour},
    {12, 'N', Text::gpsKnots},
    {25, 'K', Text::gpsKilometersPerHour},
    {25, 'M', Text::gpsMilesPerHour},
    {25, 'N', Text::gpsKnots},
    {14, 'T', Text::gpsTrueDirection},
    {14, 'M', Text::gpsMagneticDirection},
    {16, 'T', Text::gpsTrueDirection},
    {16, 'M', Text::gpsMagneticDirection},
    {23, 'T', Text::gpsTrueDirection},
    {23, 'M', Text::gpsMagneticDirection},
};

std::string formatFraction(const TagEntry& entry, std::size_t element, NumberStyle style) {
  ByteReader in(entry.bytes);
  in.skip(element * 8);
  const auto next = [&]() -> std::int64_t { return entry.type == TagType::ratio ? in.u32() : in.i32(); };
  std::int64_t numerator = next(), denominator = next();
  if (style.kind == NumberStyle::decimals && denominator != 0) {
    return formatFixedPoint(entry.valueAt(element), style.digits);
  }
  const auto endsWithZero = [](std::int64_t value) { return value % 10 == 0; };
  while (style.kind == NumberStyle::reducedFraction && (numerator != 0 || denominator != 0) &&
         endsWithZero(numerator) && endsWithZero(denominator)) {
    numerator /= 10;
    denominator /= 10;
  }
  return std::to_string(numerator) + "/" + std::to_string(denominator);
}

std::string formatCharacter(std::byte value) {
  const int code = std::to_integer<int>(value);
  return code >= 32 && code <= 127 ? std::string(1, char(code)) : "\\" + std::to_string(code);
}

std::string formatValue(const TagEntry& entry, std::size_t element, NumberStyle style) {
  switch (entry.type) {
    case TagType::u8:
    case TagType::undefined:
      if (style.kind == NumberStyle::characters) return formatCharacter(entry.bytes[element]);
      return std::to_string(std::to_integer<int>(entry.bytes[element]));
    case TagType::u16:
    case TagType::u32:
    case TagType::i32:
      return std::to_string(entry.wholeAt(element));
    case TagType::ratio:
    case TagType::signedRatio:
      return formatFraction(entry, element, style);
    default:
      return {};
  }
}

/// All values of a tag, cut behind the last one that fits.
std::string formatTagValues(const TagEntry& entry, NumberStyle style) {
  if (entry.type == TagType::ascii) return std::string(fittingText(textFromBytes(entry.text()), longestText));
  const std::string_view separator = style.kind == NumberStyle::characters ? "" : ",";
  std::string text;
  for (std::size_t i = 0; i < entry.count(); ++i) {
    const std::string value = formatValue(entry, i, style);
    if (value.empty() || text.size() + separator.size() + value.size() > longestText) break;
    if (i > 0) text += separator;
    text += value;
  }
  return text;
}

std::string withRemark(const std::string& text, const std::string& remark) {
  return text + " (" + remark + ")";
}

/// Bit 0 says whether it fired, and the next two what came back of its light. The others hold the camera's
/// mode, which has no words.
int withoutFlashMode(int code) {
  constexpr int fired = 1, watchedReturn = 5, allOfReturn = 7;
  return code & ((code & watchedReturn) == watchedReturn ? allOfReturn : fired);
}

/// The word for a coded value; other fields keep their text.
std::string replaceCode(std::uint16_t tag, const std::string& text) {
  if (std::ranges::find(codedValues, tag, &CodedValue::tag) == std::end(codedValues)) return text;
  int code = -1;
  std::from_chars(text.data(), text.data() + text.size(), code);
  if (tag == flash && code >= 0) code = withoutFlashMode(code);
  for (const CodedValue& known : codedValues) {
    if (known.tag == tag && known.first <= code && code <= known.last) {
      return stringText(textAfter(known.text, code - known.first));
    }
  }
  return withRemark(text, stringText(Text::exifUnknown));
}

std::string replaceLetter(std::uint16_t tag, const std::string& text) {
  if (std::ranges::find(codedLetters, tag, &CodedLetter::tag) == std::end(codedLetters)) return text;
  for (const CodedLetter& known : codedLetters) {
    if (known.tag == tag && text == std::string_view(&known.letter, 1)) return stringText(known.text);
  }
  return withRemark(text, stringText(Text::exifUnknown));
}

/// The order of colour components in a pixel, such as "YCbCr".
std::string formatComponents(const TagEntry& entry) {
  constexpr std::string_view names[] = {"", "Y", "Cb", "Cr", "R", "G", "B"};
  std::string text;
  for (const std::byte component : entry.bytes) {
    if (std::to_integer<std::size_t>(component) < std::size(names))
      text += names[std::to_integer<std::size_t>(component)];
  }
  return text;
}

/// Apertures are stored as APEX values; photographers read f-numbers.
std::string formatApertureFNumber(const TagEntry& entry) {
  const bool isRatio = entry.type == TagType::ratio || entry.type == TagType::signedRatio;
  return isRatio && entry.count() == 1 ? formatFixedPoint(std::exp2(entry.valueAt() / 2), 1) : "";
}

/// Cameras leave room for a comment. Its first eight bytes name the character set.
bool isEmptyComment(const TagEntry& entry) {
  constexpr std::size_t characterSet = 8;
  const auto isBlank = [](std::byte value) { return value == std::byte(0) || value == std::byte(' '); };
  return entry.tag == userComment &&
         std::ranges::all_of(entry.bytes | std::views::drop(characterSet), isBlank);
}

std::string formatCameraField(const TagEntry& entry) {
  if (isEmptyComment(entry)) return {};
  if (entry.tag == componentsConfiguration) return formatComponents(entry);
  const auto style = std::ranges::find(exifStyles, entry.tag, &FieldStyle::tag);
  if (style == std::end(exifStyles)) {
    return replaceLetter(entry.tag, replaceCode(entry.tag, formatTagValues(entry, {})));
  }
  const std::string text =
      std::string(style->before) + formatTagValues(entry, style->number) + std::string(style->behind);
  const bool isAperture = entry.tag == apertureValue || entry.tag == maxApertureValue;
  const std::string fNumber = isAperture ? formatApertureFNumber(entry) : "";
  return fNumber.empty() ? text : withRemark(text, "F " + fNumber);
}

std::string formatSwitch(int code, int off = 128, int on = 130) {
  return stringText(code == on ? Text::pimOn : code == off ? Text::pimOff : Text::exifUnknown);
}

/// Steps from "much less" to "much more" have words of their own for each quality of the picture.
std::string formatPrintImStep(std::uint16_t tag, int code) {
  constexpr int firstCode = 128, steps = 6, firstTag = 258;
  constexpr Text texts[][steps] = {
      // contrast
      {Text::pimOff, Text::pimSoft, Text::pimSlightlySoft, Text::pimStandard, Text::pimSlightlyHard,
       Text::pimHard},
      // brightness
      {Text::pimOff, Text::pimDark, Text::pimSlightlyDark, Text::pimStandard, Text::pimSlightlyLight,
       Text::pimLight},
      // colour balance
      {Text::pimOff, Text::pimWarm, Text::pimHigh, Text::pimStandard, Text::pimLow, Text::pimCold},
      // saturation
      {Text::pimOff, Text::pimLow, Text::pimSlightlyLow, Text::pimStandard, Text::pimSlightlyHigh,
       Text::pimHigh},
      // sharpness
      {Text::pimOff, Text::pimLow, Text::pimSlightlyLow, Text::pimStandard, Text::pimSlightlyHigh,
       Text::pimHigh},
  };
  const bool known = code >= firstCode && code < firstCode + steps;
  return stringText(known ? texts[tag - firstTag][code - firstCode] : Text::exifUnknown);
}

std::string formatPrintImField(const TagEntry& entry) {
  const auto number = [&](std::size_t i) {
    return i < entry.bytes.size() ? std::to_integer<int>(entry.bytes[i]) : 0;
  };
  const auto numbers = [&](std::size_t count) {
    std::string text = std::to_string(number(0));
    for (std::size_t i = 1; i < count; ++i) text += ", " + std::to_string(number(i));
    return text;
  };
  switch (entry.tag) {
    case 1: {
      const TagEntry gammas{entry.tag, TagType::i16, entry.bytes};
      return formatFixedPoint(gammas.valueAt(0) / 10, 1) + " / " +
             formatFixedPoint(gammas.valueAt(1) / 10, 1);
    }
    case 2:
      return formatSwitch(number(0), 0, 1);
    case 272:
      return formatSwitch(number(0));
    case 3:
      return formatTagValues(entry, decimals(4));
    case 12:
      return numbers(3);
    case 13:
      return numbers(2);
    case 256:
      return numbers(1);
    case 257: {
      const int mode = number(0);
      return withRemark(numbers(1), stringText(mode == 0     ? Text::pimOff
                                               : mode <= 11  ? Text::pimPreset
                                               : mode == 255 ? Text::pimUser
                                                             : Text::pimReserved));
    }
    case 258:
    case 259:
    case 260:
    case 261:
    case 262:
      return formatPrintImStep(entry.tag, number(0));
    case 263:
      return "R: " + formatSwitch(number(0)) + " / G: " + formatSwitch(number(1)) +
             " / B: " + formatSwitch(number(2));
    default:
      return formatTagValues(entry, {});
  }
}

}  // namespace

ExifFieldText formatExifFieldText(const ExifField& field) {
  const std::string label = stringText(field.label);
  if (field.value.empty()) return {label, ""};
  switch (field.directory) {
    case Tag::exifPointer:
    case Tag::gpsPointer:
      return {label, formatCameraField({field.tag, field.type, field.value})};
    case Tag::printImageMatching:
      return {label, formatPrintImField({field.tag, field.type, field.value})};
    case Tag::xResolution:
    case Tag::yResolution:
      return {label, formatTagValues({field.directory, field.type, field.value}, reduced)};
    default:
      return {label,
              replaceCode(field.directory, formatTagValues({field.directory, field.type, field.value}, {}))};
  }
}
