#pragma once

#include <future>

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/output_file.h"

/// What the writer of a format gets. It ends early by throwing `WorkFailed` or `WorkCancelled`.
struct WriteOrder {
  RowSource& rows;
  const OutputMetadata& metadata;
  const WriterOptions& options;
  OutputFile& file;
  Progress& progress;
};

/// Takes all rows in bands of `bandRows`. `use(band, firstRow)` gets them in order and may change them; it
/// runs on another thread while the next band is made.
template <class Sample, class Use>
void consumeBands(RowSource& rows, int bandRows, Progress& progress, const Use& use) {
  const RowFormat& format = rows.format();
  bandRows = std::min(bandRows, format.height);
  Image<Sample> making(bandRows, format.width, format.channels());
  Image<Sample> inUse(bandRows, format.width, format.channels());
  std::future<void> used;  // waits when it is destroyed, so it stands behind the bands
  while (rows.rowsLeft() > 0) {
    const int firstRow = rows.nextRow();
    progress.report(firstRow, format.height);
    const auto band = making.view().band(0, std::min(bandRows, rows.rowsLeft()));
    rows.read(band);
    if (used.valid()) used.get();
    std::swap(making, inUse);
    used = std::async(std::launch::async, [&use, band, firstRow] { use(band, firstRow); });
  }
  if (used.valid()) used.get();
  progress.report(format.height, format.height);
}

/// The same in bands of the usual height; a generic lambda serves both depths.
template <class Use>
void consumeBands(RowSource& rows, Progress& progress, const Use& use) {
  withSampleType(rows.format(), [&]<class Sample>(Sample) {
    consumeBands<Sample>(rows, rows.format().bandRows(), progress, use);
  });
}
