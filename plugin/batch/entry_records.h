#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "document/image_profile.h"
#include "pipeline/run_order.h"

/// A `ProfileAssignment` as a file can keep it.
struct KeptAssignment {
  ProfileAssignment::Kind kind = ProfileAssignment::Kind::none;
  std::string path = {};

  bool operator==(const KeptAssignment&) const = default;
};

/// What the frame of a job's entry names, as it was when the entry was queued. The stores may change
/// afterwards, or lose the picture.
struct EntryRecords {
  FrameRecords named = {};  ///< The calibration is not among them; the entry names its file.
  std::vector<std::byte> caption = {};
  std::optional<KeptAssignment> assignment = {};  ///< Without one, the entry's colour settings decide.
  PictureSettings settings = {};

  bool operator==(const EntryRecords&) const = default;
};

/// The records with their file in the job's folder. That is named by a hash of its contents, so entries share
/// it and it never changes.
struct RecordsFile : EntryRecords {
  explicit RecordsFile(EntryRecords records);
  /// Throws `DataError`.
  explicit RecordsFile(std::span<const std::byte> bytes);

  std::vector<std::byte> contents;
  std::string name;
};

bool isRecordsFileName(std::string_view name);
