#pragma once

#include <string>
#include <vector>

#include "document/picture_document.h"
#include "imagefiles/output/output_names.h"
#include "pipeline/deliver_to_file.h"
#include "pipeline/preview/frame_automatic.h"

// The way from frames to finished files, for the main window, jobs and hot folders alike. Nothing here shows
// a window or reads a choice from a store.

/// An order, and the automatics that its frame passes before the run.
struct PlannedRun {
  RunOrder order;
  AutomaticSteps steps = {};
  UserMotifs motifs = {};
};

/// Without `steps` the preferences decide, which ask for none outside a batch.
PlannedRun planRun(const PictureDocument& document, const FrameSettings& frame,
                   std::optional<AutomaticSteps> steps = {});
/// The order after its automatics. Throws `WorkFailed` or `WorkCancelled`.
RunOrder runAutomatics(PlannedRun run, Progress& progress);

/// One file that is to be written. It is a plain value, and can go to any thread.
struct FrameFile {
  PlannedRun run;
  FileTarget target;
};

/// The file gets the frame's caption, unless `target` brings one.
FrameFile planFrameFile(const PictureDocument& document, const FrameSettings& frame, FileTarget target,
                        std::optional<AutomaticSteps> steps = {});
/// Plans the current frame, or in a batch all frames.
std::vector<FrameFile> planFrameFiles(const PictureDocument& document, OutputNames names, EblSaveType type,
                                      const WriterOptions& options);

/// Runs the automatics and writes the file, as `deliverToFile` does.
Outcome writeFrameFile(const FrameFile& file, Progress& progress, const ProgressPicture& picture = {});

/// Gives the settings of another frame, or of a settings set, to the whole of a picture. The frame stands
/// upright, is named after the file, and has no more bits and channels than the file. `keepsResolution` gives
/// it the file's own resolution.
FrameSettings frameForFile(FrameSettings frame, const SourceImage& image, bool keepsResolution);

/// Throws `WorkFailed` with the name of a working profile, input profile or calibration that can't be loaded.
/// A run that nobody watches asks this first, since the road would go on in other colours. An output profile
/// or a separation that is missing fails the road itself.
void requireColorFiles(const RunOrder& order);
