/*
 * Answers questions about a colour profile by opening it anew with LittleCMS. `readWholeProfile`
 * gets the bytes from memory, the standard profiles or a file, and `openColorProfile` makes them a
 * handle that closes itself when the question is answered. Since the questions share this path, an
 * unreadable profile ends in an empty result or false. The gamma alone is decoded here from the
 * raw bytes of its element.
 */
#include "colormanagement/profiles/color_profile.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/lcms_handles.h"
#include "colormanagement/profiles/profile_text.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "platform/byte_reader.h"
#include "platform/files/files.h"

namespace {

/// Input profiles of one maker of scanners have this class of their own.
constexpr std::uint32_t scannerMakerClass = 0x6E6B7066;  // 'nkpf'
// In the ICC header, which is 128 bytes long, the device class begins at byte 12.
constexpr std::size_t classPosition = 12, headerSize = 128;

std::optional<Vector3> readXyz(cmsHPROFILE profile, cmsTagSignature tag) {
  const auto* xyz = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, tag));
  if (xyz == nullptr) return std::nullopt;
  return Vector3{xyz->X, xyz->Y, xyz->Z};
}

// A single exponent is stored in steps of 1/256: 2.2 is kept as 563 / 256 = 2.199, and this
// restores 2.2.
double toHundredths(double value) {
  return std::floor(value * 100 + 0.5) / 100;
}

/// The exponent of the power function that comes nearest to a curve.
double fitGamma(std::span<const double> curve) {
  constexpr double smallest = 0.000001;
  // Least squares for log y = gamma * log x, a line through the origin. Points near 0 are left out
  // because their logarithms run towards minus infinity. In the curve 0, 0.25, 1 the middle
  // decides: log 0.25 / log 0.5 = 2.
  double products = 0, squares = 0;
  for (std::size_t i = 0; i < curve.size(); ++i) {
    const double x = double(i) / double(curve.size() - 1);
    if (x <= smallest || curve[i] <= smallest) continue;
    products += std::log(x) * std::log(curve[i]);
    squares += std::log(x) * std::log(x);
  }
  const double gamma = squares > 0 ? products / squares : 1;
  return gamma > 0.9 && gamma < 5 ? toHundredths(gamma) : 1;
}

/// Reads a 'curv' or 'para' element.
std::optional<double> gammaOfCurve(std::span<const std::byte> element) {
  ByteReader reader(element, ByteOrder::big);
  const std::string_view type = reader.characters(4);
  reader.skip(4);
  if (type == "para") {
    // Skips the kind of formula and two reserved bytes. The exponent is the first parameter; the
    // others aren't looked at, so the sRGB formula gives 2.4.
    reader.skip(4);
    return reader.i32() / 65536.0;
  }
  if (type != "curv") return std::nullopt;
  const std::uint32_t count = reader.u32();
  // No entry means the identity and one entry is the exponent itself. Tables thus have at least
  // two, and `fitGamma` can divide by the size less one.
  if (count == 0) return 1;
  if (count == 1) return toHundredths(reader.u16() / 256.0);
  // This comes before the allocation, as a damaged count could ask for four billion values.
  if (count > reader.remaining() / 2) throw DataError("tone curve is cut off");
  std::vector<double> curve(count);
  for (double& value : curve) value = reader.u16() / 65535.0;
  return fitGamma(curve);
}

}  // namespace

LcmsProfile openColorProfile(const CblIcmProfile& profile) {
  // LittleCMS copies the bytes, so they may go when this returns.
  const std::vector<std::byte> bytes = profile.readWholeProfile();
  return LcmsProfile(bytes.empty() ? nullptr
                                   : cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size())));
}

std::vector<std::byte> bytesOfProfile(cmsHPROFILE profile) {
  cmsUInt32Number size = 0;
  if (!cmsSaveProfileToMem(profile, nullptr, &size)) return {};
  std::vector<std::byte> bytes(size);
  if (!cmsSaveProfileToMem(profile, bytes.data(), &size)) return {};
  return bytes;
}

std::vector<std::byte> readProfileElement(cmsHPROFILE profile, cmsTagSignature tag) {
  std::vector<std::byte> element(cmsReadRawTag(profile, tag, nullptr, 0));
  if (!element.empty())
    element.resize(cmsReadRawTag(profile, tag, element.data(), cmsUInt32Number(element.size())));
  return element;
}

std::optional<RgbPrimaries> readPrimaries(cmsHPROFILE profile) {
  const auto red = readXyz(profile, cmsSigRedColorantTag);
  const auto green = readXyz(profile, cmsSigGreenColorantTag);
  const auto blue = readXyz(profile, cmsSigBlueColorantTag);
  if (!red || !green || !blue) return std::nullopt;
  return RgbPrimaries{*red, *green, *blue};
}

CblIcmProfile::CblIcmProfile(std::vector<std::byte> profile) {
  // Empty bytes leave the pointer null, so a profile in memory has at least one byte.
  if (!profile.empty()) memory_ = std::make_shared<const std::vector<std::byte>>(std::move(profile));
}

bool CblIcmProfile::isSameAs(const CblIcmProfile& other) const {
  if (path_ != other.path_ || isValidMemory() != other.isValidMemory()) return false;
  // Copies share a pointer and need no comparison of bytes. Two null pointers end here too, and
  // after the check above neither can be null alone, so both may be followed.
  return memory_ == other.memory_ || *memory_ == *other.memory_;
}

std::vector<std::byte> CblIcmProfile::readWholeProfile() const {
  std::vector<std::byte> bytes = memory_ ? *memory_ : readStandardProfile(path_);
  if (bytes.empty() && isValidFile()) bytes = readFile(path_).value_or(std::vector<std::byte>{});
  if (bytes.size() < headerSize) return {};
  // A view into `bytes`, so the class is replaced in this copy; the file and the shared memory
  // keep theirs.
  const auto deviceClass = std::span(bytes).subspan(classPosition, 4);
  if (ByteReader(deviceClass, ByteOrder::big).u32() == scannerMakerClass)
    std::ranges::copy(std::as_bytes(std::span("scnr", 4)), deviceClass.begin());
  return bytes;
}

std::string CblIcmProfile::getDescription() const {
  const LcmsProfile opened = openColorProfile(*this);
  return opened ? profileText(opened.get(), cmsInfoDescription) : std::string();
}

std::optional<ProfileKind> readProfileKind(const CblIcmProfile& profile) {
  const LcmsProfile opened = openColorProfile(profile);
  if (!opened) return std::nullopt;
  return ProfileKind{ProfileClass(cmsGetDeviceClass(opened.get())),
                     ProfileSpace(cmsGetColorSpace(opened.get()))};
}

bool leadsToColors(const CblIcmProfile& profile) {
  const LcmsProfile from = openColorProfile(profile), lab(cmsCreateLab4Profile(nullptr));
  if (!from) return false;
  const cmsUInt32Number format = cmsFormatterForColorspaceOfProfile(from.get(), 2, 0);
  // Making the transform forces LittleCMS to read the tables, which a look at the header doesn't.
  // It is dropped at once, so optimizing it would be wasted.
  return LcmsTransform(cmsCreateTransform(from.get(), format, lab.get(), TYPE_Lab_DBL, INTENT_PERCEPTUAL,
                                          cmsFLAGS_NOOPTIMIZE)) != nullptr;
}

std::optional<double> readProfileGamma(const CblIcmProfile& profile) {
  const LcmsProfile opened = openColorProfile(profile);
  if (!opened) return std::nullopt;
  // Profiles of this name count as 2.2, although the exponent in the sRGB formula is 2.4.
  if (profileText(opened.get(), cmsInfoDescription).starts_with("sRGB")) return 2.2;
  try {
    // Green stands for the three curves.
    return gammaOfCurve(readProfileElement(opened.get(), cmsSigGreenTRCTag));
  } catch (const DataError&) {
    return std::nullopt;
  }
}

std::optional<RgbPrimaries> readProfilePrimaries(const CblIcmProfile& profile) {
  const LcmsProfile opened = openColorProfile(profile);
  return opened ? readPrimaries(opened.get()) : std::nullopt;
}

std::optional<Vector3> readProfileWhite(const CblIcmProfile& profile) {
  const LcmsProfile opened = openColorProfile(profile);
  return opened ? readXyz(opened.get(), cmsSigMediaWhitePointTag) : std::nullopt;
}
