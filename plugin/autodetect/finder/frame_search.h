#pragma once

#include <optional>
#include <vector>

#include "autodetect/finder/frame_templates.h"
#include "imagefiles/image_reader.h"
#include "imaging/preview_pictures.h"
#include "settings/picture_facts.h"

struct SearchedPreview {
  /// Its `uncorrected` is searched; a negative isn't turned into a positive there.
  PreviewPictures pictures;
  ImageInfoRecord info{};
  ScanMode mode{};
};

/// The size of what the preview shows as it lay in the scanner, in inches: the file's resolution may have
/// been changed since.
DoublePoint scannedSize(const PreviewGeometry& geometry, const ImageInfoRecord& info);

/// The pictures of a layout, in pixels of the preview.
std::vector<Quad> runFrameSearch(const SearchedPreview& preview, const FrameTemplate& layout);

/// The largest picture, for runs that nobody watches: when in doubt, it finds none.
std::optional<Quad> findLargestPicture(const SearchedPreview& preview);

/// The patches of a printed target, or else the largest area, whatever it is.
std::optional<Quad> findSingleFrame(const SearchedPreview& preview);
