#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "pipeline/run_order.h"

/// What a delivered frame keeps of its source's image resources: the IPTC data, and the paths that an image
/// editor drew, moved to where their part of the picture has gone. A path outside the frame is left out.
std::vector<std::byte> resourcesForFrame(std::span<const std::byte> sourceResources, const RunOrder& order);
