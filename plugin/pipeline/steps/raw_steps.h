#pragma once

#include "cameraraw/camera_model.h"
#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

// What a camera file goes through before all other steps. Afterwards its rows are linear values of the
// working space, or of the camera itself when there is a profile of that, and the road treats them as the
// samples of any other file.

/// It answers false for other pictures, and for a frame that asks for the samples as they are.
bool isDeveloped(const RunOrder& order);
CameraColors cameraColorsOf(const RunOrder& order);
Rows developCameraColors(Rows rows, const RunOrder& order);

bool reducesCameraNoise(const RunOrder& order);
/// `scale` is the number of the rows' pixels for each one of the file.
Rows reduceCameraNoise(Rows rows, const RunOrder& order, double scale);

// These read the decoded file, throw as `readPictureArea` does, and give the picture's settings with another
// balance. Nothing when there is no pixel to go by.

/// Measures the whole picture.
std::optional<RawDevelopmentSettings> remeasureRawDevelopment(const SourceImage& image);
/// Makes this area (inches) neutral.
std::optional<RawDevelopmentSettings> pickRawGrey(const SourceImage& image, const DoubleRect& area);

/// As the picture is first opened.
RawDevelopmentSettings firstRawDevelopment(const SourceImage& image);
