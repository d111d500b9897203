#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "imagefiles/tags/iptc_block.h"
#include "settings/frames/frame_list.h"

constexpr RecordType frameIptcType = "IPTF";

/// The caption data that the shared store "BL_IPTC.prf" has for this very state of a file, or else the file's
/// own with what the store had for a former state; empty when there are none.
std::vector<std::byte> findIptcForFile(const std::string& imagePath);
/// The block with those fields of the other that it hasn't.
CblIptcBlock withMissingFields(CblIptcBlock block, const CblIptcBlock& other);

/// What counted as the file's caption last, with all that has changed in the file itself since. So a frame
/// doesn't lose what was edited in a caption that stands in an album.
std::vector<std::byte> lastIptcOfFile(TaggedRecordFile& deviceStore, std::vector<std::byte> inFile);

/// The file says this by now. The frames' captions follow it but for what was edited here, and the picture's
/// only frame gets it unless it has its own.
void importIptcForCurrentFrame(FrameList& frames, TaggedRecordFile& deviceStore,
                               std::span<const std::byte> data);

/// What the frame's caption becomes when its file says this by now: only what was edited here stays.
CblIptcBlock frameIptcFor(const CblIptcBlock& ofFile, const FrameSettings& frame,
                          const TaggedRecordFile& deviceStore);

/// Each of them may show somebody else, so what is typed for one says nothing about the others.
bool hasSeveralFrames(const TaggedRecordFile& deviceStore);

/// The user has seen `before` as the picture's caption, and made `after` of it. That is newer than what was
/// edited for a picture's only frame; those of several keep their own texts.
struct IptcEdit {
  CblIptcBlock before, after;
};
void followIptcEdit(TaggedRecordFile& deviceStore, const IptcEdit& edit);
/// What the frame's caption becomes by that.
CblIptcBlock frameIptcAfter(const IptcEdit& edit, const FrameSettings& frame,
                            const TaggedRecordFile& deviceStore);
/// Takes the frames' captions over from another store of the same picture.
void copyFrameIptc(const TaggedRecordFile& from, TaggedRecordFile& deviceStore);

/// The result is empty when the frame has none.
std::vector<std::byte> readFrameIptc(const FrameSettings& frame, const TaggedRecordFile& deviceStore);
/// `frame` is one of `frames`, or a copy of one. When it shares its record with another, it gets its own.
bool writeFrameIptc(FrameSettings& frame, const FrameList& frames, TaggedRecordFile& deviceStore,
                    std::span<const std::byte> data);
