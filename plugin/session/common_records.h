#pragma once

#include <optional>

#include "document/image_profile.h"

// Earlier versions had one conversion to grey, one set of masks and one of options for all pictures. What
// they were when this version first started is kept in a store of its own, so that finished pictures come out
// as before.

/// Does so unless it is done. Pictures' stores get the names by which they are found now, sets get what
/// shapes their pictures, and image types their lasting numbers.
void keepCommonRecords(TaggedRecordFile& appStore, const RunSettings& settings);
/// Gives them to the store of a picture that was saved by such a version.
void takeCommonRecords(TaggedRecordFile& pictureStore);
/// The profile that a scan or photograph of such a version had, unless its store says more. It gives nothing
/// when `pictureStore` is of this version.
std::optional<ProfileAssignment> takeCommonProfile(const TaggedRecordFile& pictureStore,
                                                   const SourceImage& image);
