/*
 * Writes a picture as composite EPS, or as DCS with four plates in one file or in files of their
 * own. One pass over the rows fills the reduced copies for preview and thumbnail, while the full
 * data go to spools or plate files. Only then can the main file begin. Each writer takes the rows,
 * appends the header and any spooled data, has `finish` enter the length, and commits last. An
 * exception on the way leaves the commit undone.
 */
#include "imagefiles/eps/eps_writer.h"

#include <cmath>
#include <deque>
#include <limits>

#include "imagefiles/bytes_of.h"
#include "imagefiles/eps/eps_headers.h"
#include "imagefiles/eps/postscript.h"
#include "imagefiles/output/output_file.h"
#include "imagefiles/output/output_tags.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tiff/tiff_writer.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"

namespace {

/// A row of one plane is read into a PostScript string.
constexpr int longestEpsSide = 65'535;

ReducedCopy makePreview(const RowFormat& format) {
  constexpr double longestPreview = 512, screenResolution = 72, shrinking = 0.72;
  // The preview is never enlarged. At 300 per inch, 3000 by 2000 pixels are limited by the longest
  // side and become 512 by 341, while 400 by 300 shrink by 0.72 to 288 by 216.
  const double scale = std::min(format.xResolution > screenResolution ? shrinking : 1.0,
                                longestPreview / std::max(format.width, format.height));
  // A very narrow picture keeps at least one pixel: 2000 by 1 would otherwise get a height of 0.
  const auto scaled = [&](int length) { return std::max(1, int(std::lround(length * scale))); };
  return {format, scaled(format.width), scaled(format.height)};
}

std::vector<std::byte> resolutionInfo(const RowFormat& format) {
  constexpr std::uint16_t inches = 1;
  ByteWriter info(ByteOrder::big);
  for (const double resolution : {format.xResolution, format.yResolution}) {
    // Fixed point with 16 bits behind the point: 300 becomes 19,660,800. The limit keeps the whole
    // part within a signed 16-bit number.
    info.u32(std::uint32_t(std::llround(std::min(resolution, 32'767.0) * 65'536)));
    info.u16(inches);
    info.u16(inches);
  }
  return info.take();
}

/// The file that the user named. It begins with pictures that are complete only when all rows have passed,
/// so the data wait in spools.
class MainFile {
 public:
  MainFile(const WriteOrder& order, int planesInFile)
      : order_(order),
        format_(order.rows.format()),
        file_(order.file),
        preview_(makePreview(format_)),
        thumbnail_(ReducedCopy::forThumbnail(format_)) {
    constexpr std::int64_t roomForHeaders = 16 << 20;
    refuseLongerSides(order.file.path(), format_, longestEpsSide);
    // The DOS header holds 32-bit lengths, so the data and 16 MiB set aside for headers must fit
    // into 4 GiB. The product is taken in 64 bits, as it could overflow an int. Plates in files of
    // their own count as 0 planes here.
    if (std::int64_t(format_.width) * format_.height * planesInFile + roomForHeaders >
        std::numeric_limits<std::uint32_t>::max())
      throw writeFailure(order.file.path(), stringText(Text::pictureTooLarge));
  }

  OutputFile& file() { return file_; }

  /// Shows every band to `route` and begins the file; its PostScript comes next.
  template <class Route>
  EpsDescription takeRows(const Route& route) {
    consumeBands<std::uint8_t>(order_.rows, format_.bandRows(), order_.progress,
                               [&](ImageView<std::uint8_t> band, int firstRow) {
                                 preview_.addRows(band, firstRow);
                                 thumbnail_.addRows(band, firstRow);
                                 route(band);
                               });
    // Needs the complete preview, so it can't come before the rows have passed.
    writeDosEpsPreview();
    resources_ = buildImageResources(thumbnail_, order_.metadata);
    writeImageResource(resources_, ImageResourceId::resolution, resolutionInfo(format_));
    // The description holds views of the resources in this object and of the order's profile, so
    // it must not outlive either.
    return {format_, getFileNamePart(order_.file.path()), resources_.written(), order_.metadata.profile};
  }

  /// After this only `commit` is left.
  void finish() {
    constexpr std::int64_t lengthInHeader = 8;
    // The length field at byte 8 was written as zero, because the PostScript's size is known only
    // now. It counts from the end of the TIFF preview, so anything appended later would be missing
    // from it.
    file_.replace(lengthInHeader, bytesOf(std::uint32_t(file_.size() - postScriptStart_)));
    order_.progress.throwIfCancelled();
  }

 private:
  void writeDosEpsPreview() {
    constexpr std::uint32_t signature = 0xC6D3D0C5, headerBytes = 30;
    constexpr std::uint16_t noChecksum = 0xFFFF;
    const std::vector<std::byte> tiff = buildPreviewTiff(preview_.pixels(), format_, order_.metadata);
    // The preview stands directly behind the 30 bytes of the header, and the PostScript directly
    // behind the preview.
    postScriptStart_ = headerBytes + std::uint32_t(tiff.size());
    ByteWriter header;
    header.u32(signature);
    header.u32(postScriptStart_);
    header.zeros(12);  // the length of the PostScript, and no metafile
    header.u32(headerBytes);
    header.u32(std::uint32_t(tiff.size()));
    header.u16(noChecksum);
    file_.append(header.written());
    file_.append(tiff);
  }

  const WriteOrder& order_;
  RowFormat format_;
  OutputFile& file_;
  ReducedCopy preview_, thumbnail_;
  ByteWriter resources_;
  std::uint32_t postScriptStart_ = 0;
};

/// What a printer without colours shows.
void makeGreyPlane(ImageView<std::uint8_t> band, int y, PixelColor color, std::span<std::uint8_t> grey) {
  // The remainder keeps the index valid for pictures with fewer than four channels: in a grey
  // picture all four names mean plane 0, and in RGB the fourth does.
  const auto plane = [&](int channel) { return band.plane(y, channel % band.channels); };
  const auto first = plane(0), second = plane(1), third = plane(2), fourth = plane(3);
  if (color == PixelColor::cmyk) {
    for (std::size_t x = 0; x < grey.size(); ++x)
      grey[x] = std::uint8_t(255 - first[x] / 4 - second[x] / 2 - third[x] / 8 - fourth[x] / 8);
  } else if (color == PixelColor::rgb) {
    for (std::size_t x = 0; x < grey.size(); ++x)
      grey[x] = std::uint8_t((first[x] + 2 * second[x] + third[x]) / 4);
  } else {
    std::ranges::copy(first, grey.begin());
  }
}

void appendCompositeRows(OutputFile& data, ImageView<std::uint8_t> band, PixelColor color) {
  // One plane more than the picture has: a row holds its colour planes one after the other and
  // then the grey one, as the extra plane in the image description announces.
  Image<std::uint8_t> rows(band.rows, band.width, band.channels + 1);
  for (int y = 0; y < band.rows; ++y) {
    std::ranges::copy(band.row(y), rows.view().row(y).begin());
    makeGreyPlane(band, y, color, rows.view().plane(y, band.channels));
  }
  data.appendRows(rows.view());
}

/// On a plate full ink is black.
void appendPlateRows(std::deque<OutputFile>& plates, ImageView<std::uint8_t> band) {
  Image<std::uint8_t> rows(band.rows, band.width, 1);
  for (int ink = 0; ink < band.channels; ++ink) {
    // Inverts each sample, so an ink value of 255 is stored as 0. One buffer serves all inks in
    // turn, and each is written out before the next fills it.
    for (int y = 0; y < band.rows; ++y)
      std::ranges::transform(band.plane(y, ink), rows.view().row(y).begin(), std::bit_not<std::uint8_t>());
    // The ink's number picks the plate, so the plates must stand in channel order and there must
    // be one for each channel.
    plates[std::size_t(ink)].appendRows(rows.view());
  }
}

EpsDescription fillPlates(MainFile& master, std::deque<OutputFile>& plates) {
  EpsDescription description =
      master.takeRows([&](ImageView<std::uint8_t> band) { appendPlateRows(plates, band); });
  // The trailers go on once all bands have passed, and before anyone measures the plates.
  for (OutputFile& plate : plates) plate.append(epsTrailer);
  return description;
}

void writeSingleFileDcs(const WriteOrder& order) {
  MainFile master(order, int(plateNames.size()));
  std::deque<OutputFile> spools;
  // Each spool starts with its own header, so that it is a whole plate when it is copied behind
  // the master.
  for (const std::string_view plate : plateNames)
    spools.emplace_back(order.file.path())
        .append(buildPlateHeader(order.rows.format(), getFileNamePart(order.file.path()), plate));
  const EpsDescription description = fillPlates(master, spools);

  std::array<std::int64_t, 4> sizes{};
  // The sizes include header and trailer, because the master derives the plates' positions from
  // them.
  std::ranges::transform(spools, sizes.begin(), &OutputFile::size);
  // The file's size at this point is that of DOS header and preview, which is where the master
  // begins.
  master.file().append(buildSingleFileDcsMaster(description, master.file().size(), sizes));
  // Appended in the order of the sizes. Each spool is dropped as soon as it has been copied.
  for (; !spools.empty(); spools.pop_front()) master.file().appendFile(spools.front());
  master.finish();
  master.file().commit();
}

void writeMultiFileDcs(const WriteOrder& order) {
  MainFile master(order, 0);
  std::deque<OutputFile> plates;
  std::array<std::string, 4> names;
  for (const std::string& path : dcsPlatePaths(order.file.path())) {
    // Plate paths are derived and not chosen by the user, so each is checked against the source
    // before its file is opened.
    refuseSourceAsTarget(path, order.metadata);
    // The number of plates so far is the index of the next name.
    const std::string& name = names[plates.size()] = getFileNamePart(path);
    plates.emplace_back(path, order.file.replaced()).append(buildPlateHeader(order.rows.format(), name));
  }
  // The plates are filled while the argument is computed, so the preview is already in the main
  // file when the master's text is appended.
  master.file().append(buildMultiFileDcsMaster(fillPlates(master, plates), names));
  master.finish();
  // Main file and plates are committed together, since the master is of use only with the plates
  // it names.
  master.file().commitWith(plates);
}

}  // namespace

std::array<std::string, 4> dcsPlatePaths(const std::string& masterPath) {
  const PathParts parts = splitPath(masterPath);
  // The master leads to them by their names, so they have those that its comments can hold.
  const auto plate = [&](char letter) {
    return parts.folder + commentText(parts.name) + letter + parts.extension;
  };
  // The letters follow the order of `plateNames`. A master named scan(1) gets plates named
  // scan_1_C, scan_1_M, scan_1_Y and scan_1_K.
  return {plate('C'), plate('M'), plate('Y'), plate('K')};
}

void writeEpsf(const WriteOrder& order) {
  const RowFormat& format = order.rows.format();
  // The extra plane is the grey one, which counts towards the size of the file.
  MainFile composite(order, format.channels() + 1);
  OutputFile spool(order.file.path());
  const EpsDescription description = composite.takeRows(
      [&](ImageView<std::uint8_t> band) { appendCompositeRows(spool, band, format.color); });
  composite.file().append(buildEpsfHeader(description));
  composite.file().appendFile(spool);
  composite.file().append(epsTrailer);
  composite.finish();
  composite.file().commit();
}

void writeDcs(const WriteOrder& order) {
  if (order.options.dcs.multiFile) {
    writeMultiFileDcs(order);
  } else {
    writeSingleFileDcs(order);
  }
}
