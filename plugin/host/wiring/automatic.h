#pragma once

#include "imaging/preview_pictures.h"

class MainWorkbench;
struct PaletteLinks;

/// The image automatic: its button, the list of image types, and its run after a new preview.
void wireAutomatic(MainWorkbench& workbench, PaletteLinks& palette);

/// Runs it on the current frame, unless that has no tones or there is no preview.
void correctFrameIfPossible(MainWorkbench& workbench);

/// What the automatic measures: the preview, or a hidden one while a zoom shows only part of the current
/// frame. Without `source` when that was cancelled or has failed, which the user has been told.
PreviewPictures previewOfWholeFrame(MainWorkbench& workbench);
