#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// The types of file that finished pictures are saved as; the numbers are stored. The raw ones have no
/// extension and are offered to nobody: they are for programs that go on with the samples.
enum class EblSaveType : std::int32_t {
  tiff = 0,
  dcs = 1,
  epsf = 2,
  jpeg = 3,
  jpeg2000 = 4,
  pdf = 5,
  raw = 6,
  rawWithHeader = 7
};

/// The types that the user can choose, in the order in which dialogs offer them.
std::vector<EblSaveType> offeredSaveTypes();
/// A number that stands for none of them gives TIFF.
EblSaveType saveTypeOfNumber(std::int32_t stored);

/// As the lists of types show it: "TIFF (*.tif)".
std::string saveTypeName(EblSaveType type);
/// The extension has its point: ".tif".
std::string extensionOfSaveType(EblSaveType type);
/// `extension` with its point, in upper or lower case; nothing when no picture file has it.
std::optional<EblSaveType> imageTypeOfExtension(std::string_view extension);
/// The name or path without its extension, if that is one of a picture file.
std::string withoutImageExtension(std::string_view name);
