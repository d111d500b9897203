/*
 * Passes bands of rows through a window that keeps enough of them to filter each row with its
 * neighbours. Each call adds a band, finishes the rows that have become ready in parallel, and
 * then moves the window on.
 */
#include "sharpen/band_sharpener.h"

#include <cstdint>

#include "imaging/parallel_rows.h"
#include "sharpen/grain_removal.h"
#include "sharpen/unsharp_mask.h"

template <class Sample>
BandSharpener<Sample>::BandSharpener(const SharpenSettings& settings, int width, BandColor color)
    : settings_(settings), width_(width), color_(color), window_(settings.margin()) {}

template <class Sample>
int BandSharpener<Sample>::sharpenBand(ImageView<const Sample> band, ImageView<Sample> finished, bool last) {
  window_.add(band, last);
  const int rows = window_.readyRows();
  assert(rows <= finished.rows);
  // Has to run before advance, which moves the window past these rows. Each task writes only its
  // own row.
  parallelRows(rows, [&](int y) { finishRow(window_.firstReady() + y, finished.row(y)); });
  window_.advance();
  return rows;
}

template <class Sample>
void BandSharpener<Sample>::finishRow(int y, std::span<Sample> out) const {
  using enum SharpenSettings::Kind;
  const Sample* row = window_.row(y);
  const bool keepsRow =
      settings_.kind == none || (settings_.kind == grainRemoval && color_ == BandColor::lab);
  if (keepsRow || !window_.isInside(y)) {
    std::copy_n(row, out.size(), out.data());
    return;
  }
  RowsAround<Sample> rows;
  // Row y is in the middle, at index 3, whatever the radius.
  for (int i = 0; i < 7; ++i) rows[i] = window_.row(y - 3 + i);
  const int channels = color_ == BandColor::rgb ? 3 : 1;
  const auto filter = settings_.kind == unsharpMask ? sharpenRow<Sample> : removeGrain<Sample>;
  filter(rows, width_, channels, settings_, out.data());
  const std::size_t done = std::size_t(width_) * channels;
  // For Lab the filter wrote only the first plane; this brings over the other two.
  std::copy(row + done, row + out.size(), out.begin() + done);
}

// The members are defined in this file, so other sample types wouldn't link.
template class BandSharpener<std::uint8_t>;
template class BandSharpener<std::uint16_t>;
