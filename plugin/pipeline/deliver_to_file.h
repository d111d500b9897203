#pragma once

#include <string>

#include "imagefiles/output/image_writer.h"
#include "pipeline/image_run.h"

/// Where and how a frame is saved.
struct FileTarget {
  std::string path;
  EblSaveType type = EblSaveType::tiff;
  WriterOptions options = {};
  std::vector<std::byte> iptc = {};  ///< the frame's datasets; without any those of the source are kept
};

/// Runs the order into a file, with its profile and what the source's file tells about itself. Unless it
/// answers "done", nothing is left of the new file and what stood at the path is as it was. The writing is
/// reported to the level of `progress` that is open.
Outcome deliverToFile(const RunOrder& order, const FileTarget& target, Progress& progress,
                      const ProgressPicture& picture = {});

/// What a file that is made of the picture takes over from it.
OutputMetadata metadataOfSource(const SourceImage& image);
