#pragma once

#include "imaging/preview_pictures.h"

class MainWorkbench;
struct FrameSettings;
struct PaletteLinks;

/// The image automatic: its button, the list of image types, and its run after a new preview.
void wireAutomatic(MainWorkbench& workbench, PaletteLinks& palette);

/// Runs it on the current frame, unless that has no tones or there is no preview.
void correctFrameIfPossible(MainWorkbench& workbench);

/// A hidden preview of `frame`, for measuring while a zoom shows only part of it. The result is empty when
/// that was cancelled or has failed, which the user has been told.
PreviewPictures hiddenPreviewOf(const MainWorkbench& workbench, const FrameSettings& frame);
/// The preview, or a hidden one if it doesn't show the whole current frame.
PreviewPictures previewOfWholeFrame(MainWorkbench& workbench);
