// An acquire module that delivers a test chart in every form that hosts must understand.
//
// Without BL_TEST_PICTURES in the environment it asks what to deliver.

#include <QWidget>
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "interfaces/pipl.h"
#include "launcher/test_pictures/chart.h"
#include "launcher/test_pictures/test_order.h"

namespace {

/// What the host keeps between the calls.
struct Session {
  TestOrder order;
  int picturesLeft;  ///< 0 as long as there is no order
  int nextBlock;
};

/// The blocks of a picture stand in a grid.
struct BlockGrid {
  int width, height, planes;
  int columns, rows, layers;

  explicit BlockGrid(const TestOrder& order)
      : width(order.width), height(order.height), planes(order.planes()) {
    constexpr int blockBits = 8'000'000;
    const int rowsAtOnce = std::max(1, blockBits / (order.width * order.depth() * order.planes()));
    switch (order.shape) {
      case BlockShape::columns:
      case BlockShape::columnsFromRight:
        width = 41;
        break;
      case BlockShape::tiles:
        width = 100;
        height = 70;
        break;
      case BlockShape::singlePlanes:
        planes = 1;
        [[fallthrough]];
      default:
        height = std::min(rowsAtOnce, (order.height + 2) / 3);
    }
    columns = (order.width + width - 1) / width;
    rows = (order.height + height - 1) / height;
    layers = order.planes() / planes;
  }
  int count() const { return columns * rows * layers; }
};

void placeBlock(AcquireRecord& record, const TestOrder& order, const BlockGrid& grid, int number) {
  const bool isReversed =
      order.shape == BlockShape::rowsFromBottom || order.shape == BlockShape::columnsFromRight;
  if (isReversed) number = grid.count() - 1 - number;
  const int layer = number % grid.layers, column = number / grid.layers % grid.columns,
            row = number / grid.layers / grid.columns;
  record.theRect = rectToShortRect({column * grid.width, row * grid.height,
                                    std::min(order.width, (column + 1) * grid.width),
                                    std::min(order.height, (row + 1) * grid.height)});
  record.loPlane = toShort(layer * grid.planes);
  record.hiPlane = toShort(record.loPlane + grid.planes - 1);

  const int sampleBytes = std::max(1, order.depth() / 8), width = shortRectWidth(record.theRect);
  const bool isLinePlanar = order.shape != BlockShape::pixels;
  record.colBytes = toShort(isLinePlanar ? sampleBytes : sampleBytes * grid.planes);
  record.planeBytes = isLinePlanar ? (width * order.depth() + 7) / 8 : sampleBytes;
  record.rowBytes = (width * order.depth() * grid.planes + 7) / 8;
}

void putSample(std::vector<std::byte>& block, const AcquireRecord& record, int x, int y, int plane,
               std::uint16_t sample) {
  std::byte* row = &block[std::size_t(y) * std::size_t(record.rowBytes)];
  if (record.depth == 1) {
    if (sample < 32768) row[x / 8] |= std::byte(0x80) >> x % 8;
    return;
  }
  std::byte* place = row + plane * record.planeBytes + x * record.colBytes;
  if (record.depth == 16) *place++ = std::byte(sample);
  *place = std::byte(sample >> 8);
}

/// Sets the record to the next block, or to no data when the picture is complete.
void deliver(AcquireRecord& record, Session& session) {
  static std::vector<std::byte> block;
  const TestOrder& order = session.order;
  const BlockGrid grid(order);
  record.data = nullptr;
  if (session.nextBlock == grid.count() - order.lostBlocks) return;

  placeBlock(record, order, grid, session.nextBlock++);
  const ShortRect& area = record.theRect;
  block.assign(std::size_t(record.rowBytes) * std::size_t(shortRectHeight(area)), {});
  for (int y = area.top; y < area.bottom; ++y) {
    for (int plane = record.loPlane; plane <= record.hiPlane; ++plane) {
      for (int x = area.left; x < area.right; ++x) {
        const std::uint16_t sample =
            chartSample(order.mode, plane, double(x) / order.width, double(y) / order.height);
        putSample(block, record, x - area.left, y - area.top, plane - record.loPlane, sample);
      }
    }
  }
  record.data = block.data();
}

void takeOrder(Session& session, const TestOrder& order) {
  session.order = order;
  session.picturesLeft = order.pictures;
}

std::int16_t start(AcquireRecord& record, Session& session) {
  if (session.picturesLeft == 0) {
    const auto order = askForTestOrder(QWidget::find(*record.platformData));
    if (!order) return acquireStopped;
    takeOrder(session, *order);
  }
  const TestOrder& order = session.order;
  session.nextBlock = 0;
  record.imageMode = order.mode;
  record.imageSize = {toShort(order.height), toShort(order.width)};
  record.depth = toShort(order.depth());
  record.planes = toShort(order.planes());
  record.imageHRes = record.imageVRes = 300 << 16;
  record.filename[0] = 0;
  record.wantFinalize = record.canFinalize;
  return acquireDone;
}

std::int16_t answer(AcquireSelector selector, AcquireRecord& record, Session& session) {
  std::int16_t result = acquireDone;
  const char* order = std::getenv("BL_TEST_PICTURES");
  if (selector == AcquireSelector::prepare && order) takeOrder(session, readTestOrder(order));
  if (selector == AcquireSelector::start) result = start(record, session);
  if (selector == AcquireSelector::proceed) deliver(record, session);
  if (selector == AcquireSelector::finish) record.acquireAgain = --session.picturesLeft > 0;
  const bool isFailing = static_cast<int>(selector) == session.order.failingSelector;
  const bool isTooEarly = selector == AcquireSelector::proceed && session.nextBlock < 2;
  return isFailing && !isTooEarly ? toShort(session.order.failure) : result;
}

}  // namespace

BL_EXPORT constexpr PiplResource PIPL = makePipl("Test Pictures", "Brightlane", "TESTPICTURES");
BL_EXPORT const char MODULE_VERSION[] = BL_VERSION;

BL_EXPORT void TESTPICTURES(std::int16_t selector, AcquireRecord* record, void** data, std::int16_t* result) {
  // NOLINTNEXTLINE(cppcoreguidelines-no-malloc): the host frees it
  if (!*data) *data = std::calloc(1, sizeof(Session));
  if (!*data) {
    *result = acquireNoMemory;
    return;
  }
  *result = answer(AcquireSelector(selector), *record, *static_cast<Session*>(*data));
}
