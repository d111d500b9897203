#include "imagefiles/output/image_writer.h"

#include "imagefiles/output/output_file.h"
#include "imagefiles/tiff/tiff_writer.h"

Outcome runImageWriter(EblSaveType type, RowSource& rows, const OutputMetadata& metadata,
                       const WriterOptions& options, const std::string& path, Progress& progress) {
  return attempt([&] {
    refuseSourceAsTarget(path, metadata);
    if (type != EblSaveType::tiff) throw writeFailure(path, ENOTSUP);
    writeTiff({rows, metadata, options, path, progress});
  });
}
