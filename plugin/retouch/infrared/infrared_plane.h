#pragma once

#include <span>
#include <vector>

#include "imaging/scratch_picture.h"
#include "platform/geometry.h"

/// The infrared samples that lie under some visible pixels, each in the place of its pixel.
template <class Sample>
struct InfraredPlane {
  Image<Sample> samples;
  Rect valid;  ///< the shift leaves the pixels outside it without a sample; may be of negative size

  bool isEmpty() const { return rectWidth(valid) <= 0 || rectHeight(valid) <= 0; }
};

/// It serves an area of the visible picture, whose pixel p belongs to the infrared pixel p - `shift`.
template <class Sample>
InfraredPlane<Sample> readInfraredUnder(const ScratchPicture& infrared, const Rect& area, Point shift);

/// Takes out what the film's dyes absorb. `crosstalk` has a factor for each visible channel, and holds
/// between the cube roots of the samples.
template <class Sample>
void removeInfraredCrosstalk(InfraredPlane<Sample>& plane, SourceView<Sample> visible,
                             std::span<const double> crosstalk);

/// Blurs over `spread` pixels to each side, for scanners whose infrared is sharper than their picture.
template <class Sample>
void smoothInfraredPlane(InfraredPlane<Sample>& plane, double spread);

/// 2 * `radius` + 1 weights that add up to 1 and have faded at `spread`.
std::vector<double> normalisedGaussian(int radius, double spread);
