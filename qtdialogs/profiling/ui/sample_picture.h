#pragma once

#include <QImage>
#include <string>

#include "platform/progress.h"
#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/ui/sheet.h"

/// A picture that is printed to see what an edit has done.
struct SamplePicture {
  QImage pixels;  ///< in `QImage::Format_RGB888`
  CblIcmProfile profile;
};

/// Draws what shows a cast soonest: a grey ramp, skin tones and a sky.
SamplePicture drawSamplePicture();
/// A picture without a profile for RGB counts as Adobe RGB. Throws `WorkFailed` and `WorkCancelled`.
SamplePicture readSamplePicture(const std::string& path, Progress& progress);

/// The picture with all its pixels, in the colours that the edited profile gives the printer. They are
/// converted when the sheet is painted, which throws `DataError` when that can't be done.
Sheet sampleSheet(const SamplePicture& sample, const NeutralityEdit& edit);
