#pragma once

#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>
#include <string>

#include "imagefiles/output/image_writer.h"
#include "platform/files/files.h"

// For tests: pictures to write, and other programs that read them.

/// Smooth waves that differ from channel to channel, from 0 to 1.
inline double testValue(int x, int y, int channel) {
  return 0.5 + 0.3 * std::sin(x * 0.021 + channel * 1.9) + 0.19 * std::cos(y * 0.033 - channel);
}

inline int testSample(const RowFormat& format, int x, int y, int channel) {
  if (format.color == PixelColor::lineArt) return (x + 2 * y) % 5 < 2 ? 0 : 255;
  return int(testValue(x, y, channel) * (1 << format.sampleBits));
}

inline Rows testRows(const RowFormat& format) {
  return makeRows(format, [format]<class Sample>(ImageView<Sample> band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) {
      for (int channel = 0; channel < band.channels; ++channel) {
        for (int x = 0; x < band.width; ++x)
          band.plane(y, channel)[std::size_t(x)] = Sample(testSample(format, x, firstRow + y, channel));
      }
    }
  });
}

inline Outcome writeTestPicture(EblSaveType type, const RowFormat& format, const std::string& path,
                                const OutputMetadata& metadata = {}, const WriterOptions& options = {}) {
  Progress progress;
  return runImageWriter(type, *testRows(format), metadata, options, path, progress);
}

inline std::vector<std::byte> bytesOfText(std::string_view text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

/// IPTC data with the caption "Hafen".
inline std::vector<std::byte> testIptc() {
  return bytesOfText(std::string_view("\x1C\x02\x00\x00\x02\x00\x04\x1C\x02\x78\x00\x05Hafen", 17));
}

/// All that a command prints; it must succeed.
inline std::string outputOf(const std::string& command) {
  std::FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  std::string text;
  for (int character = 0; (character = std::fgetc(pipe)) != EOF;) text += char(character);
  EXPECT_EQ(pclose(pipe), 0) << command << "\n" << text;
  return text;
}

/// The mean difference, in 255ths, between the test picture and the interleaved big-endian samples that a
/// file ends with, as PNM files do.
inline double differenceFromTestPicture(const std::string& path, const RowFormat& format) {
  const auto file = readFile(path).value();
  const auto samples = std::span(file).last(std::size_t(format.rowBytes() * format.height));
  ByteReader in(samples, ByteOrder::big);
  const double highest = (1 << format.sampleBits) - 1;
  double sum = 0;
  for (int y = 0; y < format.height; ++y) {
    for (int x = 0; x < format.width; ++x) {
      for (int channel = 0; channel < format.channels(); ++channel) {
        const int sample = format.sampleBits == 16 ? in.u16() : in.u8();
        sum += std::abs(double(sample) / highest - testSample(format, x, y, channel) / highest);
      }
    }
  }
  return 255 * sum / format.width / format.height / format.channels();
}
