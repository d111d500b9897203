#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "imagefiles/output/output_metadata.h"
#include "imagefiles/output/reduced_copy.h"
#include "platform/byte_reader.h"

/// "Brightlane" and its version.
std::string softwareName();
/// The local time, written as `strftime` does.
std::string formatLocalTime(const char* format);

/// Tells whether this program has made the picture from a negative.
bool isFinishedNegative(const CblTagDirectory& tags);

/// The source's tags with the size, resolution, date and software of the new picture, which stands upright.
CblTagDirectory buildOutputTags(const RowFormat& format, const OutputMetadata& metadata);
void setPixelSizeTags(CblTagDirectory& tags, const RowFormat& format);

/// The caption among IPTC datasets, at most 2,000 bytes of it.
std::string getIptcCaption(std::span<const std::byte> iptc);

/// The image resources of TIFF and EPS files: the thumbnail, the source's paths, the IPTC data. More can
/// be written behind them.
ByteWriter buildImageResources(const ReducedCopy& thumbnail, const OutputMetadata& metadata);
