#include "imagefiles/jpeg2000/jpeg2000_writer.h"

#include <bit>
#include <cmath>

#include "imagefiles/jpeg2000/jp2_header.h"
#include "imagefiles/jpeg2000/tile_encoder.h"
#include "imagefiles/output/output_file.h"
#include "imaging/parallel_rows.h"
#include "imaging/scratch_picture.h"
#include "platform/string_table.h"

namespace {

constexpr int tileSide = jpeg2000TileSide;
/// Tiles have numbers of 16 bits.
constexpr int longestJp2Side = 255 * tileSide;
constexpr std::string_view endOfCodestream = "\xFF\xD9";
constexpr int byRatio = 2, byFileSize = 3;

/// Bits per pixel; 0 for any size.
double jpeg2000RateForQuality(int quality) {
  constexpr double rates[] = {0.05, 0.1, 0.25, 0.4,  0.5, 0.6, 0.7, 0.8, 0.9, 1.0,
                              1.15, 1.3, 1.5,  1.75, 2.0, 2.4, 3.0, 4.0, 4.5, 0};
  return quality >= 1 && quality <= 100 ? rates[(quality - 1) / 5] : rates[0];
}

/// A profile, which may be larger than the picture, takes nothing of that; of a file whose size the user has
/// named, at most half.
std::int64_t sizeLimitWith(std::span<const std::byte> header, const WriteOrder& order) {
  const JPEG2000Options& options = order.options.jpeg2000;
  const std::int64_t limit = jpeg2000SizeLimit(order.rows.format(), options);
  if (limit == 0) return 0;
  return std::max(limit, std::ssize(header) + (options.lossyMode == byFileSize ? limit / 2 : limit));
}

int tilesAlong(int length) {
  return (length + tileSide - 1) / tileSide;
}

/// Grows with the bytes that a tile needs: the bits of the steps between neighbours, in some of its rows.
template <class Sample>
std::int64_t measureDetail(ImageView<Sample> rows, int left) {
  constexpr int rowStep = 4, shift = 8 * (sizeof(Sample) - 1), pixelsPerFreeBit = 6;
  const auto first = std::size_t(left), end = std::size_t(std::min(left + tileSide, rows.width));
  std::int64_t bits = 1;
  for (int y = 0; y < rows.rows; y += rowStep) {
    bits += std::int64_t(end - first) / pixelsPerFreeBit;
    for (int channel = 0; channel < rows.channels; ++channel) {
      const auto row = rows.plane(y, channel), below = rows.plane(std::min(y + 1, rows.rows - 1), channel);
      for (std::size_t x = first + 1; x < end; ++x)
        bits +=
            std::bit_width(unsigned(std::abs(row[x] - row[x - 1]) + std::abs(row[x] - below[x])) >> shift);
    }
  }
  return bits;
}

template <class Sample>
class Jpeg2000File {
 public:
  explicit Jpeg2000File(const WriteOrder& order)
      : order_(order),
        format_(order.rows.format()),
        tilesAcross_(tilesAlong(format_.width)),
        header_(buildJp2Header(format_, order.metadata.profile)),
        sizeLimit_(sizeLimitWith(header_, order)),
        file_(order.file),
        tiles_(std::size_t(tilesAcross_ * tilesAlong(format_.height))) {}

  void write() {
    if (sizeLimit_ == 0) {
      encodeRows(order_.rows);
    } else {
      encodeWithinLimit();
    }
    file_.commit();
  }

 private:
  /// A tile's part in a limited size.
  struct TileBudget {
    double weight = 0;
    std::int64_t share = 0, used = 0;

    /// The coding is cut off a little before a share is full.
    bool wantsMore() const {
      constexpr std::int64_t usualRest = 100;
      return share - used < usualRest + share / 100;
    }
  };

  /// The size is shared out by what the tiles show, so all of them must have been seen.
  void encodeWithinLimit() {
    constexpr int mostPasses = 3;
    const auto picture = keepAndMeasure();
    const ProgressLevel level(order_.progress, {.message = stringText(Text::compressingPicture)});
    encodeRows(*rowsOfScratchPicture(picture));
    for (int pass = 1; pass < mostPasses && shareOutSpareBytes(); ++pass) {
      file_.clear();
      encodeRows(*rowsOfScratchPicture(picture));
    }
  }

  /// Plain tiles can't fill their shares. It answers false when what they leave isn't worth another pass, or
  /// wanted by none.
  bool shareOutSpareBytes() {
    constexpr double tolerance = 0.025;
    const auto spare = double(sizeLimit_ - file_.size());
    double wanting = 0;
    for (const TileBudget& tile : tiles_) wanting += tile.wantsMore() ? double(tile.used) : 0;
    if (spare < tolerance * double(sizeLimit_) || wanting == 0) return false;
    for (TileBudget& tile : tiles_)
      tile.weight = double(tile.used) * (tile.wantsMore() ? 1 + spare / wanting : 1);
    return true;
  }

  /// Enough tiles for all processors.
  int bandRows() const {
    constexpr int tilesInBand = 24;
    return (tilesInBand + tilesAcross_ - 1) / tilesAcross_ * tileSide;
  }

  int firstTile(int firstRow) const { return firstRow / tileSide * tilesAcross_; }
  int countTiles(ImageView<Sample> band) const { return tilesAlong(band.rows) * tilesAcross_; }

  /// Calls `work(tile, rows, left)` for the tiles of a band, counted from its first, on all processors.
  template <class Work>
  void forEachTile(ImageView<Sample> band, const Work& work) const {
    parallelRows(countTiles(band), [&](int tile) {
      const int top = tile / tilesAcross_ * tileSide;
      work(tile, band.band(top, std::min(tileSide, band.rows - top)), tile % tilesAcross_ * tileSide);
    });
  }

  std::shared_ptr<const ScratchPicture> keepAndMeasure() {
    const auto picture = std::make_shared<ScratchPicture>(format_, order_.options.scratchFolder);
    consumeBands<Sample>(order_.rows, tileSide, order_.progress, [&](ImageView<Sample> band, int firstRow) {
      picture->write(firstRow, band);
      forEachTile(band, [&](int tile, ImageView<Sample> rows, int left) {
        tiles_[std::size_t(firstTile(firstRow) + tile)].weight = double(measureDetail(rows, left));
      });
    });
    return picture;
  }

  /// What the tiles before `first` have left over goes to those that follow.
  void shareOutSize(int first) {
    const auto rest = std::span(tiles_).subspan(std::size_t(first));
    double weights = 0;
    for (const TileBudget& tile : rest) weights += tile.weight;
    for (TileBudget& tile : rest)
      tile.share =
          std::max<std::int64_t>(1, std::int64_t(double(sizeLimit_ - file_.size()) * tile.weight / weights));
  }

  void encodeRows(RowSource& rows) {
    file_.append(header_);
    consumeBands<Sample>(rows, bandRows(), order_.progress, [this](ImageView<Sample> band, int firstRow) {
      encodeBand(band, firstTile(firstRow));
    });
    file_.append(endOfCodestream);
  }

  void encodeBand(ImageView<Sample> band, int first) {
    if (sizeLimit_ > 0) shareOutSize(first);
    std::vector<EncodedTile> encoded(std::size_t(countTiles(band)));
    forEachTile(band, [&](int tile, ImageView<Sample> rows, int left) {
      order_.progress.throwIfCancelled();
      TileBudget& budget = tiles_[std::size_t(first + tile)];
      const TileOrder order{format_, first + tile, order_.options.jpeg2000.lossless != 0, budget.share};
      encoded[std::size_t(tile)] = encodeTile(rows, left, order);
      budget.used = std::ssize(encoded[std::size_t(tile)].tilePart);
    });
    if (first == 0) file_.append(encoded.front().mainHeader);
    for (const EncodedTile& tile : encoded) file_.append(tile.tilePart);
  }

  const WriteOrder& order_;
  RowFormat format_;
  int tilesAcross_;
  std::vector<std::byte> header_;
  std::int64_t sizeLimit_;
  OutputFile& file_;
  std::vector<TileBudget> tiles_;
};

}  // namespace

std::int64_t jpeg2000SizeLimit(const RowFormat& format, const JPEG2000Options& options) {
  if (options.lossless) return 0;
  if (options.lossyMode == byFileSize) return std::int64_t(std::max(options.fileSizeKB, 1)) * 1024;
  const std::int64_t plainBytes = format.rowBytes() * format.height;
  if (options.lossyMode == byRatio) return std::max<std::int64_t>(1, plainBytes / std::max(options.ratio, 1));
  const double rate = jpeg2000RateForQuality(options.quality);
  return rate == 0
             ? 0
             : std::max<std::int64_t>(1, std::llround(rate * double(plainBytes / format.channels()) / 8));
}

void writeJpeg2000(const WriteOrder& order) {
  refuseLongerSides(order.file.path(), order.rows.format(), longestJp2Side);
  withSampleType(order.rows.format(), [&]<class Sample>(Sample) { Jpeg2000File<Sample>(order).write(); });
}
