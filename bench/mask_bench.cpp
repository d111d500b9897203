// One move of the pointer with a mask tool in hand, and the painting after it, on a preview of two million
// pixels. The argument is the number of moves that the gesture has behind it.

#include <benchmark/benchmark.h>

#include <QImage>
#include <QPainter>
#include <cmath>

#include "colorcorrection/ui/masks/mask_tool.h"

namespace {

constexpr Rect preview{0, 0, 1732, 1155};

/// A scribble all over the picture, in steps of about six pixels.
PreviewPointer pointerAt(int move) {
  const QPointF place(866 + 800 * std::sin(move * 0.0077), 577 + 520 * std::sin(move * 0.0131));
  return {place, 1, Qt::LeftButton, {}};
}

void movePointer(benchmark::State& state, MaskShape shape) {
  MaskTool tool({.placement = [] { return MaskPlacement{preview}; }, .current = {}, .changed = {}});
  tool.choose(shape, MaskAction::replace);
  QImage screen(preview.right, preview.bottom, QImage::Format_RGB32);
  screen.fill(Qt::gray);
  const auto paint = [&] {
    QPainter painter(&screen);
    tool.paint(painter, 1);
  };
  int move = 0;
  tool.press(pointerAt(move));
  while (move < state.range(0)) tool.drag(pointerAt(++move));
  paint();
  for (auto _ : state) {
    tool.drag(pointerAt(++move));
    paint();
  }
}

void lengths(benchmark::internal::Benchmark* timed) {
  timed->Unit(benchmark::kMillisecond)->Iterations(20)->Arg(100)->Arg(1000)->Arg(5000);
}

BENCHMARK_CAPTURE(movePointer, lasso, MaskShape::lasso)->Apply(lengths);
BENCHMARK_CAPTURE(movePointer, brush, MaskShape::brush)->Apply(lengths);

}  // namespace
