#pragma once

#include "colormanagement/separation/output_preview_table.h"
#include "colormanagement/transforms/color_transform.h"

/// What the preview shows of the current frame while the user holds a key.
enum class QuickView {
  none,
  darkest,    ///< its darkest pixels stand out
  brightest,  ///< its brightest ones
  mask,       ///< what lies outside its selection mask is darker
};

/// What lies outside the frames; numbered as in the preferences.
enum class PreviewShade { darker = 1, unchanged = 2, lighter = 3 };

/// How the user looks at the preview. Nothing of it changes a delivered picture.
struct PreviewView {
  static constexpr unsigned red = 1, green = 2, blue = 4, allChannels = red | green | blue;

  /// Invalid: the colours go to the screen as they are.
  CblIcmProfile monitor{};
  /// One channel alone is shown as grey.
  unsigned channels = allChannels;
  PreviewShade shade = PreviewShade::unchanged;
  /// Shows the colours as the output will have them, so that those which can't be printed give themselves
  /// away.
  bool softProof = false;
  /// While it is valid, the soft proof shows this press in place of the output, whatever `softProof` says.
  CblIcmProfile press{};
  RenderingIntent pressIntent{};
  /// The soft proof has a bit for each of cyan, magenta, yellow, black, or of the output's red, green, blue.
  unsigned outputChannels = allOutputChannels;
  QuickView quickView = QuickView::none;
  /// More changes will follow at once. What lies around the frames of a negative waits for the last of them.
  bool isInDrag = false;

  bool showsProof() const { return softProof || press.isValid(); }
};
