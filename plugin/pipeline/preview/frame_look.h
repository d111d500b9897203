#pragma once

#include <array>
#include <memory>
#include <tuple>
#include <vector>

#include "imaging/row_source.h"
#include "imaging/statistics/preview_measurements.h"
#include "pipeline/preview/preview_display.h"
#include "pipeline/steps/color_steps.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

/// The preview's samples after the first step of the road, for one kind of frame.
struct InputPicture {
  /// `source` is developed already, and has `scale` pixels for each one of the file.
  InputPicture(const RunOrder& order, std::shared_ptr<const Image<std::uint16_t>> source, double scale = 1);
  bool serves(const RunOrder& order) const;

  InputColors colors;
  std::pair<int, int> noiseReduction;
  std::shared_ptr<const Image<std::uint16_t>> converted;  ///< the source itself when nothing changes it
};

/// The order for a colour frame without any correction. Only what comes before the tone curves is the
/// frame's.
RunOrder uncorrectedOrder(RunOrder order);

/// Tells where the whole picture lies before the preview is mirrored and turned; under a zoom, far beyond its
/// edges.
Rect pictureOnPreview(const SourceImage& image, const PreviewGeometry& geometry);

/// Room for a band of either depth, kept from frame to frame: fresh memory is dear.
using BandRoom = std::tuple<std::vector<std::uint8_t>, std::vector<std::uint16_t>>;

/// The steps of the road that give one frame its look, made ready for the preview. It never changes, and any
/// number of threads may use it.
class FrameLook {
 public:
  /// The tones of a colour frame alone.
  FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input);
  /// This look has the frame's corrections. `masks` places the order's masks on the whole picture, at the
  /// scale of `preview`.
  FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input, const PreviewGeometry& preview,
            const MaskSource& masks);

  /// Paints the frame's pixels into a bitmap of the preview's size. Throws `WorkCancelled`.
  void paint(const FramePlace& place, Bitmap& bitmap, BandRoom& room, Progress& progress) const;

  /// What becomes of a colour of the file at a pixel of the preview, whatever its neighbours are.
  RgbColor colorOf(const Rgb16& samples, Point position) const;

  /// Tells whether both make the same of every sample before any colour is corrected.
  bool hasSameTones(const FrameLook& other) const;

 private:
  Rows tonedRows(ImageView<const std::uint16_t> converted, const Rect& rect) const;
  /// The preview's pixels as the grid that a run works in.
  FrameGeometry geometryOf(const Rect& pixels) const;
  template <class Sample>
  void paintBand(ImageView<Sample> band, int top, const FramePlace& place, Bitmap& bitmap) const;

  RunOrder order_;
  std::shared_ptr<const InputPicture> input_;
  int sampleBits_;
  FrameTones tones_;
  PreviewGeometry preview_;
  std::shared_ptr<const FrameCorrections> corrections_;  ///< null for the tones alone
};
