#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "imaging/row_source.h"

constexpr std::array<std::string_view, 4> plateNames = {"Cyan", "Magenta", "Yellow", "Black"};

/// What the header of a main file tells.
struct EpsDescription {
  RowFormat format;
  std::string fileName;
  std::span<const std::byte> imageResources;
  std::span<const std::byte> profile;
};

/// A name as a comment can hold it: a line break would start live PostScript.
std::string commentText(std::string name);

/// These two end where the picture's data begin. `plate` is empty for a plate in a file of its own.
std::string buildEpsfHeader(const EpsDescription& description);
std::string buildPlateHeader(const RowFormat& format, const std::string& fileName,
                             std::string_view plate = {});

/// The master stands at `position` of its file and is followed by plates of these sizes.
std::string buildSingleFileDcsMaster(const EpsDescription& description, std::int64_t position,
                                     const std::array<std::int64_t, 4>& plateSizes);
std::string buildMultiFileDcsMaster(const EpsDescription& description,
                                    const std::array<std::string, 4>& plateFileNames);
