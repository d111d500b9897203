#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "cameraraw/camera_model.h"
#include "platform/byte_reader.h"
#include "platform/files/files.h"

/// For tests and benchmarks: a camera with a known matrix, black level and neutral, which writes DNG files.
struct TestCamera {
  static constexpr Matrix3 xyzToCamera{0.69, -0.06, -0.09, -0.48, 1.25, 0.26, -0.09, 0.2, 0.62};
  static constexpr Vector3 daylight{0.46, 1, 0.72}, lamplight{0.78, 1, 0.36};
  static constexpr int black = 1024, white = 65000;

  int width = 96, height = 64, orientation = 1;
  Vector3 neutral = daylight;  ///< what the sensor reads of white
  bool tellsNeutral = true;
  double clipsAt = 1;  ///< of the white that the file states
  /// The fourth colour lies between green and blue. A scan is no DNG, but a grey TIFF by a maker of cameras.
  enum class Kind { usual, withoutMatrix, oneColor, fourColors, scan } kind = Kind::usual;
  std::string maker = "Testwerk", model = "Eins";

  /// What the sensor reads of a surface that has these linear values in sRGB.
  Vector3 see(const Vector3& color) const {
    static const Matrix3 matrix = multiplyMatrix3(xyzToCamera, *computeWorkingMatrix(sRgbSpace()));
    static const Vector3 ofWhite = multiplyMatrix3Vector(matrix, {1, 1, 1});
    Vector3 seen = multiplyMatrix3Vector(matrix, color);
    for (std::size_t i = 0; i < 3; ++i) seen[i] *= neutral[i] / ofWhite[i];
    return seen;
  }

  /// The path, or nothing when the file can't be written.
  std::string photograph(const std::string& path, const std::function<Vector3(int x, int y)>& scene) const {
    ByteWriter file;
    file.u16(0x4949), file.u16(42), file.u32(headerSize + std::uint32_t(width * height * 2));
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const double level = std::clamp(sampleAt(x, y, see(scene(x, y))), 0.0, clipsAt);
        file.u16(std::uint16_t(std::lround(black + level * (white - black))));
      }
    }
    writeDirectory(file);
    const std::vector<std::byte> bytes = file.take();
    return writeTextFile(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}) ? path : "";
  }

 private:
  static constexpr std::uint32_t headerSize = 8;
  enum { photometricTag = 262, patternSizeTag = 33421, patternTag, matrixTag = 50721, neutralTag = 50728 };
  enum Type { byte = 1, text = 2, word = 3, whole = 4, ratio = 5, signedRatio = 10 };
  struct Field {
    Type type;
    std::vector<double> values;
  };

  double sampleAt(int x, int y, const Vector3& seen) const {
    if (kind == Kind::oneColor) return seen[1];
    if (kind == Kind::fourColors && x % 2 == 0 && y % 2 == 1) return (seen[1] + seen[2]) / 2;
    return seen[std::size_t(x % 2 + y % 2)];
  }

  std::map<int, Field> fields() const {
    const bool isDng = kind != Kind::scan;
    const auto letters = [](std::string_view name) { return Field{text, {name.begin(), name.end() + 1}}; };
    const auto number = [](double value) { return Field{whole, {value}}; };
    std::map<int, Field> all{{254, number(0)},
                             {256, number(width)},
                             {257, number(height)},
                             {258, {word, {16}}},
                             {259, {word, {1}}},
                             {photometricTag, {word, {isDng ? 32803.0 : 1}}},
                             {271, letters(maker)},
                             {272, letters(model)},
                             {273, number(headerSize)},
                             {274, {word, {double(orientation)}}},
                             {277, {word, {1}}},
                             {278, number(height)},
                             {279, number(width * height * 2)}};
    if (!isDng) return all;
    all.insert({{patternSizeTag, {word, {2, 2}}},
                {patternTag, {byte, {0, 1, 1, 2}}},
                {50706, {byte, {1, 4, 0, 0}}},
                {50714, number(black)},
                {50717, number(white)},
                {matrixTag, {signedRatio, {xyzToCamera.begin(), xyzToCamera.end()}}},
                {50778, {word, {21}}}});
    if (tellsNeutral) all[neutralTag] = {ratio, {neutral.begin(), neutral.end()}};
    adaptToKind(all);
    return all;
  }

  void adaptToKind(std::map<int, Field>& all) const {
    constexpr int planeColorsTag = 50710, linearRaw = 34892;
    if (kind == Kind::withoutMatrix) all.erase(matrixTag);
    if (kind == Kind::oneColor) {
      for (const int tag : {patternSizeTag, patternTag, matrixTag, neutralTag}) all.erase(tag);
      all[photometricTag].values = {linearRaw};
    }
    if (kind != Kind::fourColors) return;
    all[patternTag].values = {0, 1, 3, 2};
    all[planeColorsTag] = {byte, {0, 1, 2, 3}};
    all[neutralTag].values.push_back((neutral[1] + neutral[2]) / 2);
    for (std::size_t i = 0; i < 3; ++i)
      all[matrixTag].values.push_back((xyzToCamera[3 + i] + xyzToCamera[6 + i]) / 2);
  }

  static std::vector<std::byte> bytesOf(const Field& field) {
    constexpr int denominator = 1'000'000;
    ByteWriter out;
    for (const double value : field.values) {
      if (field.type == byte || field.type == text) out.u8(std::uint8_t(value));
      if (field.type == word) out.u16(std::uint16_t(value));
      if (field.type == whole) out.u32(std::uint32_t(value));
      if (field.type >= ratio) out.i32(int(std::lround(value * denominator))), out.i32(denominator);
    }
    return out.take();
  }

  void writeDirectory(ByteWriter& file) const {
    const auto all = fields();
    auto next = std::uint32_t(headerSize + width * height * 2 + 2 + 12 * all.size() + 4);
    ByteWriter longValues;
    file.u16(std::uint16_t(all.size()));
    for (const auto& [tag, field] : all) {
      file.u16(std::uint16_t(tag)), file.u16(field.type), file.u32(std::uint32_t(field.values.size()));
      std::vector<std::byte> bytes = bytesOf(field);
      bytes.resize((bytes.size() + 3) / 4 * 4);
      (bytes.size() == 4 ? file : longValues).bytes(bytes);
      if (bytes.size() > 4) file.u32(std::exchange(next, next + std::uint32_t(bytes.size())));
    }
    file.u32(0);
    file.bytes(longValues.take());
  }
};
