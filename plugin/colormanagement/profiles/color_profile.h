#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "imaging/numbers/small_matrix.h"

/// Four characters each, as profiles have them; other values occur too.
enum class ProfileClass : std::uint32_t { input = 0x73636E72, display = 0x6D6E7472, output = 0x70727472 };
enum class ProfileSpace : std::uint32_t {
  grey = 0x47524159,
  rgb = 0x52474220,
  cmyk = 0x434D594B,
  lab = 0x4C616220
};

/// CIE XYZ of the primaries of an RGB space.
struct RgbPrimaries {
  Vector3 red, green, blue;
  /// Takes linear red, green and blue to XYZ.
  Matrix3 toXyz() const {
    return {red[0], green[0], blue[0], red[1], green[1], blue[1], red[2], green[2], blue[2]};
  }
};

/// A colour profile: a file, one of the program's own profiles, or bytes in memory. Copies share the bytes. A
/// file is read anew by every question and never written to.
class CblIcmProfile {
 public:
  CblIcmProfile() = default;
  /// A file, or a standard profile by its name (see `standard_profiles.h`).
  explicit CblIcmProfile(std::string path) : path_(std::move(path)) {}
  explicit CblIcmProfile(std::vector<std::byte> profile);

  /// It names a file or holds bytes, which need not be good.
  bool isValid() const { return isValidFile() || isValidMemory(); }
  bool isValidFile() const { return !path_.empty(); }
  bool isValidMemory() const { return memory_ != nullptr; }
  /// The same file, or the same bytes.
  bool isSameAs(const CblIcmProfile& other) const;

  /// The result is empty for a profile in memory.
  const std::string& getPath() const { return path_; }
  /// All bytes as other programs expect them, for embedding; empty when there are none.
  std::vector<std::byte> readWholeProfile() const;
  /// The profile's name for itself; empty when it can't be read.
  std::string getDescription() const;

 private:
  std::string path_;
  std::shared_ptr<const std::vector<std::byte>> memory_;
};

struct ProfileKind {
  ProfileClass deviceClass;
  ProfileSpace space;
  bool operator==(const ProfileKind&) const = default;
};
/// It gives nothing when the profile can't be read.
std::optional<ProfileKind> readProfileKind(const CblIcmProfile& profile);
/// Tells whether colours can be converted from this profile. A sound header says little of its tables.
bool leadsToColors(const CblIcmProfile& profile);

/// The gamma that comes nearest to the profile's tone curve; nothing when it has none.
std::optional<double> readProfileGamma(const CblIcmProfile& profile);
/// Relative to the profile connection space, whose white is D50.
std::optional<RgbPrimaries> readProfilePrimaries(const CblIcmProfile& profile);
/// White of the medium as the profile notes it.
std::optional<Vector3> readProfileWhite(const CblIcmProfile& profile);

constexpr Vector3 d50White{0.96417, 1.0, 0.82487};
/// Adobe RGB (1998), adapted to D50.
constexpr RgbPrimaries adobeRgbPrimaries{
    {0.6097, 0.3111, 0.0195}, {0.2053, 0.6257, 0.0609}, {0.1492, 0.0632, 0.7446}};
