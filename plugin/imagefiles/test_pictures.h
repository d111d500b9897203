/*
 * Makes, stores and compares small pictures for the tests of the image readers. A test typically
 * computes a picture, writes it as PNM, lets another program convert it, and reads the result
 * through `openReader` and `readPicture`. Samples are held as 16-bit numbers whatever the depth,
 * so one comparison serves 8-bit and 16-bit files. Mismatches are reported as test failures, while
 * a failing program throws.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "imagefiles/image_files.h"

// Small pictures for the tests, exchanged with other programs as PNM files.

struct TestPicture {
  int width = 0, height = 0, channels = 3;
  int largest = 255;                   ///< value of white
  std::vector<std::uint16_t> samples;  ///< pixel after pixel

  bool operator==(const TestPicture&) const = default;
};

/// Soft changes of colour, which lossy compression keeps.
inline TestPicture makeTestPicture(int width, int height, int channels = 3, int largest = 255) {
  TestPicture picture{width, height, channels, largest, {}};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int slope = (x + y) * largest / (width + height);
      // One value for each possible channel, so `channels` must not exceed 4. At x = 30 of 60 the
      // first is 30 * 255 / 60 = 127.
      const int values[] = {x * largest / width, y * largest / height, largest - slope, slope};
      for (int i = 0; i < channels; ++i) picture.samples.push_back(std::uint16_t(values[i]));
    }
  }
  return picture;
}

inline void writePnm(const std::string& path, const TestPicture& picture) {
  std::ofstream file(path, std::ios::binary);
  file << (picture.channels == 1 ? "P5\n" : "P6\n") << picture.width << ' ' << picture.height << '\n'
       << picture.largest << '\n';
  for (const std::uint16_t sample : picture.samples) {
    // PNM stores samples above 255 in two bytes, the high one first.
    if (picture.largest > 255) file.put(char(sample >> 8));
    file.put(char(sample));
  }
}

inline TestPicture readPnm(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::string kind, comment;
  TestPicture picture;
  // Skipping the white space lets the next line see whether a comment follows.
  file >> kind >> std::ws;
  while (file.peek() == '#') std::getline(file, comment);
  file >> picture.width >> picture.height >> picture.largest;
  // Exactly one character separates the header from the samples. Skipping white space here could
  // swallow samples that happen to have such values.
  file.get();
  picture.channels = kind == "P5" ? 1 : 3;
  picture.samples.resize(std::size_t(picture.width * picture.height * picture.channels));
  for (std::uint16_t& sample : picture.samples) {
    if (picture.largest > 255) sample = std::uint16_t(file.get() << 8);
    sample = std::uint16_t(sample | file.get());
  }
  EXPECT_TRUE(file.good()) << path;
  return picture;
}

/// Ends the test when the program fails.
inline void runProgram(const std::string& command) {
  if (std::system((command + " >/dev/null 2>&1").c_str()) != 0)
    throw std::runtime_error("failed: " + command);
}

/// A reader that has read what the file says about itself, or was refused as expected.
inline std::unique_ptr<CblImageReader> openReader(const std::string& path,
                                                  const ImageReaderSettings& settings = {},
                                                  ReaderResult expected = ReaderResult::done) {
  // A wrong result marks the test as failed but doesn't stop it; the reader is returned all the
  // same.
  auto reader = openImageReader(path, settings);
  EXPECT_EQ(reader->readInfo(), expected) << path;
  return reader;
}

/// Everything that the reader delivers after `readInfo`, in bands of `bandRows`.
inline TestPicture readPicture(CblImageReader& reader, int bandRows = 7) {
  const ImageInfoRecord& info = reader.info();
  TestPicture picture{
      info.width, info.height, info.samplesPerPixel, info.bitsPerSample > 8 ? 65535 : 255, {}};
  EXPECT_EQ(reader.beginReading(), ReaderResult::done);
  // One buffer serves all bands, so its samples are copied out before the next call.
  std::vector<std::uint16_t> line(std::size_t(info.width * info.samplesPerPixel * bandRows));
  for (int top = 0; top < info.height; top += bandRows) {
    // The last band may be shorter: 40 rows in bands of 7 leave 5.
    const int rows = std::min(bandRows, info.height - top);
    const ImageView<std::uint16_t> lines(line.data(), rows, info.width, info.samplesPerPixel);
    EXPECT_EQ(reader.readRows(top, 0, lines), ReaderResult::done) << "row " << top;
    for (int y = 0; y < rows; ++y) {
      for (int x = 0; x < info.width; ++x) {
        for (int i = 0; i < info.samplesPerPixel; ++i) {
          const int sample = lines.plane(y, i)[std::size_t(x)];
          // The reader delivers 16-bit samples even for 8-bit files. Dividing by 257 maps 65535
          // back to 255.
          picture.samples.push_back(std::uint16_t(info.bitsPerSample > 8 ? sample : sample / 257));
        }
      }
    }
  }
  reader.endReading();
  return picture;
}

inline int largestDifference(const TestPicture& a, const TestPicture& b) {
  // More than two 16-bit samples can differ, so pictures of unequal size fail any tolerance.
  if (a.samples.size() != b.samples.size()) return 65536;
  int difference = 0;
  for (std::size_t i = 0; i < a.samples.size(); ++i) {
    difference = std::max(difference, std::abs(a.samples[i] - b.samples[i]));
  }
  return difference;
}
