#include "pipeline/source/source_paths.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "imaging/geometry/orientation.h"
#include "settings/frames/output_size.h"

namespace {

constexpr std::size_t recordBytes = 26;
constexpr int pointsOfKnot = 3;
/// The whole width or height of the picture, in the numbers of a path.
constexpr double whole = 1 << 24;

bool isKnot(int recordKind) {
  return recordKind == 1 || recordKind == 2 || recordKind == 4 || recordKind == 5;
}

/// Takes a point from shares of the picture to shares of the delivered frame.
DoublePoint placeInFrame(DoublePoint point, const RunOrder& order) {
  const FrameSettings& frame = order.frame;
  const DeviceDescription& device = order.image.device;
  const FrameGeometry geometry = frameGeometry(frame, device);
  const DoubleRect rect = geometry.angle != 0 ? frame.frameRect : geometry.area;
  const double dx = point.x * device.width - rect.x - rect.width / 2;
  const double dy = point.y * device.height - rect.y - rect.height / 2;
  const double cosine = std::cos(geometry.angle), sine = std::sin(geometry.angle);
  double x = (dx * cosine - dy * sine) / rect.width, y = (dx * sine + dy * cosine) / rect.height;

  const OrientationEntry steps = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
  if (steps.mirrorX) x = -x;
  if (steps.mirrorY) y = -y;
  return steps.turn ? DoublePoint{0.5 - y, 0.5 + x} : DoublePoint{0.5 + x, 0.5 + y};
}

/// Points outside the frame go to its border. It gives nothing when none lies inside.
std::optional<std::vector<std::byte>> remapPathResourceToCrop(std::span<const std::byte> path,
                                                              const RunOrder& order) {
  const auto inRange = [](double share) { return share >= 0 && share <= 1; };
  const auto stored = [](double share) {
    return share > 0 ? std::int32_t(std::min(share, 1.0) * whole + 0.5) : 0;
  };
  ByteReader in(path, ByteOrder::big);
  ByteWriter out(ByteOrder::big);
  bool touchesFrame = false;
  while (in.remaining() >= recordBytes) {
    const std::uint16_t kind = in.u16();
    out.u16(kind);
    if (!isKnot(kind)) {
      out.bytes(in.bytes(recordBytes - sizeof kind));
      continue;
    }
    for (int i = 0; i < pointsOfKnot; ++i) {
      const double y = in.i32() / whole, x = in.i32() / whole;
      const DoublePoint moved = placeInFrame({x, y}, order);
      touchesFrame = touchesFrame || (inRange(moved.x) && inRange(moved.y));
      out.i32(stored(moved.y));
      out.i32(stored(moved.x));
    }
  }
  return touchesFrame ? std::optional(out.take()) : std::nullopt;
}

}  // namespace

std::vector<std::byte> resourcesForFrame(std::span<const std::byte> sourceResources, const RunOrder& order) {
  ByteWriter block(ByteOrder::big);
  if (const auto iptc = findImageResource(sourceResources, ImageResourceId::iptc))
    writeImageResource(block, ImageResourceId::iptc, iptc->data);
  for (int id = ImageResourceId::firstPath; id <= ImageResourceId::lastPath; ++id) {
    const auto path = findImageResource(sourceResources, id);
    const auto moved = path ? remapPathResourceToCrop(path->data, order) : std::nullopt;
    if (moved) writeImageResource(block, id, *moved, path->name);
  }
  return block.take();
}
