#include "imagefiles/output/image_writer.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "imagefiles/eps/eps_writer.h"
#include "imagefiles/jpeg/jpeg_writer.h"
#include "imagefiles/jpeg2000/jpeg2000_writer.h"
#include "imagefiles/output/output_file.h"
#include "imagefiles/output/save_rules.h"
#include "imagefiles/pdf/pdf_writer.h"
#include "imagefiles/raw/raw_writer.h"
#include "imagefiles/tiff/tiff_writer.h"
#include "platform/string_table.h"

static void writeAs(EblSaveType type, const WriteOrder& order) {
  switch (type) {
    case EblSaveType::tiff:
      return writeTiff(order);
    case EblSaveType::dcs:
      return writeDcs(order);
    case EblSaveType::epsf:
      return writeEpsf(order);
    case EblSaveType::jpeg:
      return writeJpeg(order);
    case EblSaveType::jpeg2000:
      return writeJpeg2000(order);
    case EblSaveType::pdf:
      return writePdf(order);
    case EblSaveType::raw:
      return writeRaw(order);
    case EblSaveType::rawWithHeader:
      return writeRawWithHeader(order);
  }
}

std::vector<std::string> outputPaths(EblSaveType type, const WriterOptions& options,
                                     const std::string& path) {
  std::vector paths{path};
  if (type == EblSaveType::dcs && options.dcs.multiFile)
    std::ranges::move(dcsPlatePaths(path), std::back_inserter(paths));
  return paths;
}

Outcome runImageWriter(EblSaveType type, RowSource& rows, const OutputMetadata& metadata,
                       const WriterOptions& options, OutputFile& file, Progress& progress) {
  return attempt([&] {
    if (const auto refusal = checkOutputType(type, rows.format().color, rows.format().sampleBits))
      throw writeFailure(file.path(), stringText(*refusal));
    refuseSourceAsTarget(file.path(), metadata);
    writeAs(type, {rows, metadata, options, file, progress});
  });
}

Outcome runImageWriter(EblSaveType type, RowSource& rows, const OutputMetadata& metadata,
                       const WriterOptions& options, const std::string& path, Progress& progress) {
  std::optional<OutputFile> file;
  const Outcome opened = attempt([&] { file.emplace(path, outputPaths(type, options, path)); });
  return opened.isDone() ? runImageWriter(type, rows, metadata, options, *file, progress) : opened;
}
