#include "print/proof/proof_setup.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/image_files.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imaging/numbers/scramble.h"
#include "pipeline/steps/band_steps.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/outcome.h"
#include "print/job/device_colors.h"
#include "print/page/page.h"
#include "print/proof/drawn_wedge.h"

namespace {

constexpr int wedgeInkCount = 4;

[[noreturn]] void failForWedge(const std::string& path, const std::string& reason) {
  throw WorkFailed("Der Medienkeil \"" + path + "\" " + reason);
}

/// The reader would round the resolution, and put 72 in place of a missing one.
double wedgeResolution(CblImageReader& reader, std::uint16_t tag) {
  constexpr int noUnit = 1, centimeters = 3;
  const auto resolution = reader.readTagValue(tag, 0), unit = reader.readTagValue(Tag::resolutionUnit, 0);
  const double pixels = resolution ? resolution->valueAt() : 0;
  if (!(pixels >= 1 && pixels < 1e5) || (unit && unit->wholeAt() == noUnit))
    failForWedge(reader.path(), "nennt keine Auflösung.");
  return unit && unit->wholeAt() == centimeters ? pixels * centimetresPerInch : pixels;
}

void checkWedgeFormat(CblImageReader& reader) {
  constexpr int separated = 5;
  constexpr std::int64_t mostPixels = 50'000'000;
  const bool isRead = reader.readInfo() == ReaderResult::done;
  const ImageInfoRecord& info = reader.info();
  if (!isRead || info.samplesPerPixel != wedgeInkCount || info.bitsPerSample != 8 ||
      reader.readTagValue(Tag::photometric, 0).value_or(TagEntry()).wholeAt() != separated)
    failForWedge(reader.path(), "ist keine TIFF-Datei in CMYK mit 8 Bit.");
  if (std::int64_t(info.width) * info.height > mostPixels) failForWedge(reader.path(), "ist zu groß.");
}

/// The bytes of a row were scrambled pixel after pixel.
void unscrambleWedge(ImageView<std::uint8_t> inks) {
  std::vector<std::uint8_t> key(inks.rowSamples());
  for (int y = 0; y < inks.rows; ++y) {
    std::ranges::fill(key, 0);
    scrambleBytes(std::as_writable_bytes(std::span(key)), y + 1);
    for (std::size_t i = 0; i < key.size(); ++i)
      inks.plane(y, int(i % wedgeInkCount))[i / wedgeInkCount] ^= key[i];
  }
}

}  // namespace

Rows MediaWedge::rows() const {
  return convertRows<std::uint8_t, std::uint16_t>(
      rowsOfImage(inks.view(), PixelColor::cmyk), PixelColor::cmyk, [](auto from, auto to) {
        for (int y = 0; y < from.rows; ++y)
          std::ranges::transform(from.row(y), to.row(y).begin(), [](std::uint8_t ink) { return ink * 257; });
      });
}

MediaWedge loadMediaWedge(const std::string& path) {
  const auto reader = openImageReader(path, {.allowCmyk = true});
  if (!reader || !reader->isOpen()) failForWedge(path, "kann nicht geöffnet werden.");
  checkWedgeFormat(*reader);
  const int width = reader->info().width, height = reader->info().height;
  MediaWedge wedge{path, Image<std::uint8_t>(height, width, wedgeInkCount),
                   width * millimetresPerInch / wedgeResolution(*reader, Tag::xResolution),
                   height * millimetresPerInch / wedgeResolution(*reader, Tag::yResolution)};
  const ImageView<std::uint8_t> inks = wedge.inks.view();
  bool isRead = reader->beginReading() == ReaderResult::done;
  for (int ink = 0; isRead && ink < wedgeInkCount; ++ink)
    isRead = reader->readRows(0, 0, {inks.plane(0, ink).data(), height, width, 1, inks.stride}, ink) ==
             ReaderResult::done;
  if (!isRead) failForWedge(path, "ist beschädigt.");
  if (getFileNamePart(path).find("_BL") != std::string::npos) unscrambleWedge(inks);
  return wedge;
}

CblIcmProfile loadReferenceProfile(const std::string& path) {
  const CblIcmProfile file(path);
  const auto kind = readProfileKind(file);
  if (!kind || kind->space != ProfileSpace::cmyk) {
    throw WorkFailed("Das Referenzprofil \"" + path +
                     (kind ? "\" ist kein CMYK-Profil." : "\" kann nicht gelesen werden."));
  }
  // Some profiles have only one direction, and a proof needs both.
  const CblIcmProfile sRgb = standardProfile(StandardProfile::sRgb);
  transformForPrint(sRgb, file, RenderingIntent::perceptual);
  transformForPrint(file, sRgb, RenderingIntent::relativeColorimetric);
  return CblIcmProfile(file.readWholeProfile());
}

ProofSetup loadProofSetup(const ProofSettings& settings, const std::string& folder, std::string& problem) {
  ProofSetup setup{settings};
  problem.clear();
  const auto load = [&](const std::string& name, const std::string& path, const auto& take) {
    // Nobody has chosen the default names, so they may be missing as long as proofing is off.
    if (name.empty() || (!settings.isActive && !fileExists(path))) return;
    const Outcome outcome = attempt([&] { take(path); });
    if (outcome.hasFailed()) problem += (problem.empty() ? "" : "\n\n") + outcome.reason;
  };
  if (settings.wedgeName == drawnWedgeName)
    setup.wedge = std::make_shared<MediaWedge>(drawMediaWedge());
  else
    load(settings.wedgeName, joinPath(folder, settings.wedgeName),
         [&](const std::string& path) { setup.wedge = std::make_shared<MediaWedge>(loadMediaWedge(path)); });
  load(settings.referenceName, referenceProfilePath(settings.referenceName, folder),
       [&](const std::string& path) { setup.reference = loadReferenceProfile(path); });
  setup.settings.isActive = setup.isOn();
  return setup;
}
