/*
 * Builds the boxes in front of a JPEG 2000 codestream in memory. buildJp2Header sets their order,
 * and writeBox wraps whatever a callback writes, so that boxes can be nested by nesting calls.
 * Whether there is a profile decides between JP2 and JPX, and the kind of profile decides how many
 * colour boxes are written.
 */
#include "imagefiles/jpeg2000/jp2_header.h"

#include <lcms2.h>

#include <cmath>

#include "platform/byte_reader.h"

namespace {

enum ColorMethod : std::uint8_t { enumerated = 1, matrixProfile = 2, anyProfile = 3 };

template <class Fill>
void writeBox(ByteWriter& out, std::string_view type, const Fill& fill) {
  // The length is known only after `fill`, so a 0 holds its place. The final value counts the
  // eight header bytes and any boxes inside.
  const std::size_t start = out.size();
  out.u32(0);
  out.characters(type);
  fill();
  out.replace(start, std::uint32_t(out.size() - start));
}

/// Only such profiles are understood by JP2 readers.
bool isMatrixProfile(std::span<const std::byte> profile) {
  cmsHPROFILE opened = cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size()));
  // A profile that can't be opened counts as one of the general kind.
  if (!opened) return false;
  const bool isMatrix = cmsIsMatrixShaper(opened);
  cmsCloseProfile(opened);
  return isMatrix;
}

/// One feature is needed to understand and to show the file: a codestream of the standard's first part.
void writeReaderRequirements(ByteWriter& out) {
  constexpr std::uint8_t mask = 0x80;
  constexpr std::uint16_t partOneCodestream = 5;
  out.u8(sizeof mask);
  out.u8(mask);
  out.u8(mask);
  out.u16(1);
  out.u16(partOneCodestream);
  out.u8(mask);
  out.u16(0);  // no features of vendors
}

void writeImageHeader(ByteWriter& out, const RowFormat& format) {
  constexpr std::uint8_t waveletCompression = 7;
  out.i32(format.height);
  out.i32(format.width);
  out.u16(std::uint16_t(format.channels()));
  // Depth is stored less one: 8 bits as 7, 16 bits as 15.
  out.u8(std::uint8_t(format.sampleBits - 1));
  out.u8(waveletCompression);
  out.zeros(2);  // the colour space is known; no box of rights
}

void writeColorBoxes(ByteWriter& out, const RowFormat& format, std::span<const std::byte> profile) {
  constexpr std::uint32_t srgb = 16, greyscale = 17;
  constexpr std::uint8_t accurate = 1;
  if (!profile.empty()) {
    const ColorMethod method = isMatrixProfile(profile) ? matrixProfile : anyProfile;
    writeBox(out, "colr", [&] {
      out.u8(method);
      out.u8(0);
      out.u8(accurate);
      out.bytes(profile);
    });
    // Behind any other profile an enumerated space follows, for readers that can't use the
    // profile.
    if (method == matrixProfile) return;
  }
  writeBox(out, "colr", [&] {
    out.u8(enumerated);
    out.zeros(2);
    out.u32(format.channels() == 1 ? greyscale : srgb);
  });
}

/// Pixels per metre as a fraction and a power of ten, exact for the usual resolutions.
void writeResolution(ByteWriter& out, const RowFormat& format) {
  constexpr std::uint16_t inchInTenthsOfMillimeters = 254;
  std::vector<std::uint8_t> exponents;
  for (double resolution : {format.yResolution, format.xResolution}) {
    // Pixels per inch / 254 * 10^4 are pixels per metre, hence the 4. Each step moves a factor of
    // ten between number and exponent to keep as many digits as 16 bits allow: 300 becomes 30000
    // with exponent 2.
    int exponent = 4;
    for (; resolution > 65'535; resolution /= 10) ++exponent;
    // The bound on the exponent also ends the loop for a resolution of 0.
    for (; resolution * 10 <= 65'535 && exponent > 0; resolution *= 10) --exponent;
    out.u16(std::uint16_t(std::lround(resolution)));
    out.u16(inchInTenthsOfMillimeters);
    exponents.push_back(std::uint8_t(exponent));
  }
  // Both exponents stand behind both fractions, so they are collected first.
  out.bytes(std::as_bytes(std::span(exponents)));
}

}  // namespace

std::vector<std::byte> buildJp2Header(const RowFormat& format, std::span<const std::byte> profile) {
  const bool isJpx = !profile.empty();
  ByteWriter out(ByteOrder::big);
  writeBox(out, "jP  ", [&] { out.characters("\r\n\x87\n"); });
  writeBox(out, "ftyp", [&] {
    out.characters(isJpx ? "jpx " : "jp2 ");
    out.u32(0);
    out.characters(isJpx ? "jpx jp2 jpxb" : "jp2 ");
  });
  if (isJpx) writeBox(out, "rreq", [&] { writeReaderRequirements(out); });
  writeBox(out, "jp2h", [&] {
    writeBox(out, "ihdr", [&] { writeImageHeader(out, format); });
    writeColorBoxes(out, format, profile);
    writeBox(out, "res ", [&] { writeBox(out, "resc", [&] { writeResolution(out, format); }); });
  });
  // Length 0 lets this last box run to the end of the file, so the codestream's size needn't be
  // known.
  out.u32(0);
  out.characters("jp2c");
  return out.take();
}
