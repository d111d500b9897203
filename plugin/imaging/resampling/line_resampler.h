#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image_view.h"

/// How the samples of one axis are made from neighbouring source samples. Positions before the first and
/// behind the last source sample stand for those two.
struct ResampleTable {
  int taps = 0;
  std::vector<int> firstIndices;  ///< source position of the first tap, for each output sample
  std::vector<double> weights;    ///< `taps` for each output sample
};

/// `centred` as in `ResamplerSetup`.
ResampleTable buildResampleTable(int sourceLength, int targetLength, bool centred = false);

/// All sizes are at least 1.
struct ResamplerSetup {
  int sourceWidth = 0, sourceLines = 0;
  int outputWidth = 0, outputLines = 0;
  int channels = 3;
  bool weighted = true;  ///< exact kernels; otherwise interpolation between two neighbours, which is faster
  /// Without `weighted`, rows that are at most this many pixels too wide are cut off instead of scaled.
  int cropTolerance = 0;
  /// With `weighted`: the edges of both pictures coincide, so that nothing moves. Otherwise their first
  /// pixels do, and the rest may be off by most of a pixel.
  bool centred = false;
};

/// Scales a picture that arrives in chunks of line-planar rows. Sample is std::uint8_t or std::uint16_t. The
/// result doesn't depend on how the picture is cut into chunks.
template <class Sample>
class LineResampler {
 public:
  explicit LineResampler(const ResamplerSetup& setup);

  /// Tells how many more source lines complete the next `outputLines` lines.
  int sourceLinesNeeded(int outputLines) const;

  /// Takes the next source lines and writes the output lines that they complete, as many as `output` has room
  /// for. Returns their number, which is even when the room is, except at the picture's end.
  int resample(ImageView<const Sample> chunk, ImageView<Sample> output);

 private:
  struct SourceLines {
    int first, last;
  };

  std::size_t lineSamples() const { return std::size_t(setup_.outputWidth) * std::size_t(setup_.channels); }
  SourceLines sourceLinesOf(int outputLine) const;
  void appendScaled(ImageView<const Sample> chunk);
  int linesReady(int room) const;
  void makeLine(int outputLine, std::span<Sample> output) const;
  void finishLines(int lines);

  ResamplerSetup setup_;
  double scale_;  ///< source lines for each output line
  ResampleTable horizontal_, vertical_;
  std::vector<Sample> carried_;  ///< lines of the output's width that later output lines still need
  int linesDropped_ = 0;         ///< source lines before those
  int linesTaken_ = 0;
  int linesWritten_ = 0;
};
