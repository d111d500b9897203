#pragma once

#include <functional>
#include <string>
#include <vector>

#include "imagefiles/output/image_writer.h"
#include "pipeline/image_run.h"

/// Where and how a frame is saved.
struct FileTarget {
  std::string path;
  EblSaveType type = EblSaveType::tiff;
  WriterOptions options = {};
  std::vector<std::byte> iptc = {};  ///< the frame's datasets; without any those of the source are kept
  /// The user has agreed to replace these files. Any other that has a name of the picture stays, also one
  /// that gets it during the run, and the run fails.
  std::vector<std::string> replaced = {};
};

/// The target's path, and those of its plates when it is a DCS picture of several files.
std::vector<std::string> pathsOfTarget(const FileTarget& target);

/// Runs the order into a file, with its profile and what the source's file tells about itself. Unless it
/// answers "done", nothing is left of the new file and what stood at the path is as it was. The writing is
/// reported to the level of `progress` that is open.
Outcome deliverToFile(const RunOrder& order, const FileTarget& target, Progress& progress,
                      const ProgressPicture& picture = {});
/// The same for an order that is long work to make, and may throw. It begins when the target is found good.
using MakeRunOrder = std::function<RunOrder()>;
Outcome deliverToFile(const MakeRunOrder& makeOrder, const FileTarget& target, Progress& progress,
                      const ProgressPicture& picture = {});

/// What a file that is made of the picture takes over from it.
OutputMetadata metadataOfSource(const SourceImage& image);
