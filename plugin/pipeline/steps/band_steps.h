#pragma once

#include <algorithm>
#include <type_traits>
#include <utility>

#include "imaging/row_source.h"

// Shapes that several steps of the road share.

/// Rows of one depth that `fill(band, firstRow)` makes.
template <class Sample, class Fill>
Rows makeRowsOf(const RowFormat& format, Fill fill) {
  assert(format.sampleBits == int(sizeof(Sample)) * 8);
  return makeRows(format, [fill = std::move(fill)](auto band, int firstRow) mutable {
    if constexpr (std::is_same_v<decltype(band), ImageView<Sample>>) {
      if (band.rows > 0) fill(band, firstRow);
    }
  });
}

/// Rows of one depth after `change(band, firstRow)` has changed them in place.
template <class Sample, class Change>
Rows changeRowsOf(Rows source, Change change) {
  const RowFormat format = source->format();
  return makeRowsOf<Sample>(
      format, [source = std::move(source), change = std::move(change)](ImageView<Sample> band, int firstRow) {
        source->read(band);
        change(band, firstRow);
      });
}

/// The next `rows` rows of `source` in `buffer`, which grows as needed.
template <class Sample>
ImageView<Sample> readInto(Image<Sample>& buffer, RowSource& source, int rows) {
  if (buffer.rows() < rows) buffer = Image<Sample>(rows, source.format().width, source.format().channels());
  const auto band = buffer.view().band(0, rows);
  if (rows > 0) source.read(band);
  return band;
}

/// Rows of another colour or depth: `convert(from, to)` makes each band, and may spoil `from`.
template <class From, class To, class Convert>
Rows convertRows(Rows source, PixelColor color, Convert convert) {
  RowFormat format = source->format();
  format.color = color;
  format.sampleBits = int(sizeof(To)) * 8;
  return makeRowsOf<To>(
      format, [source = std::move(source), convert = std::move(convert), buffer = Image<From>()](
                  ImageView<To> band, int) mutable { convert(readInto(buffer, *source, band.rows), band); });
}

/// Rows through a filter whose results lag `margin` rows behind: `push(band, finished, isLast)` takes rows,
/// writes those that are finished and returns their number.
template <class Sample, class Push>
Rows filterRows(Rows source, int margin, Push push) {
  const RowFormat format = source->format();
  return makeRowsOf<Sample>(
      format, [source = std::move(source), margin, push = std::move(push), taken = Image<Sample>(),
               rest = Image<Sample>()](ImageView<Sample> band, int firstRow) mutable {
        const int wanted = firstRow + band.rows + margin - source->nextRow();
        if (wanted < source->rowsLeft()) {
          push(readInto(taken, *source, wanted), band, false);
          return;
        }
        // The last rows come all at once, and may be more than are asked for.
        const int rowsToCome = source->format().height - firstRow;
        if (rest.isEmpty()) {
          rest = Image<Sample>(rowsToCome, band.width, band.channels);
          push(readInto(taken, *source, source->rowsLeft()), rest.view(), true);
        }
        for (int y = 0; y < band.rows; ++y)
          std::ranges::copy(rest.view().row(rest.rows() - rowsToCome + y), band.row(y).begin());
      });
}
