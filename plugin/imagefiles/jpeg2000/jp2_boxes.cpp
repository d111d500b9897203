/*
 * Walks the nested boxes of a JP2 or JPX stream and gathers the place of the first codestream, the
 * colour description and the resolution. collectFrom reads box after box and hands each to `take`,
 * which stores a value in boxes_ or descends by calling collectFrom again. Once a codestream is
 * found, the walk ends at every level.
 */
#include "imagefiles/jpeg2000/jp2_boxes.h"

#include <cmath>
#include <utility>

#include "imagefiles/read_bytes.h"
#include "platform/byte_reader.h"

namespace {

// Makes a number that can serve as a case label: "jp2c" becomes 0x6A703263.
constexpr std::uint32_t boxType(const char (&name)[5]) {
  std::uint32_t type = 0;
  for (int i = 0; i < 4; ++i) type = type << 8 | std::uint8_t(name[i]);
  return type;
}

struct Box {
  std::uint32_t type = 0;
  std::int64_t begin = 0, end = 0;  ///< of the contents in the stream
};

class BoxCollector {
 public:
  explicit BoxCollector(CblFileStream& stream) : stream_(stream) {}

  Jp2Boxes collect() {
    collectFrom(0, stream_.size(), 0);
    // Contents begin at byte 8 at the earliest, so 0 can stand for "not found".
    if (boxes_.codestreamPosition == 0) throw DataError("no JPEG 2000 codestream");
    return std::move(boxes_);
  }

 private:
  static constexpr int deepestBox = 4;

  /// Stops at the first codestream: what comes behind it belongs to other pictures.
  void collectFrom(std::int64_t position, std::int64_t end, int depth) {
    // readBox never returns an end before the contents' begin, so each round moves on by at least
    // eight bytes.
    while (position + 8 <= end && boxes_.codestreamPosition == 0) {
      const Box box = readBox(position, end);
      take(box, depth);
      position = box.end;
    }
  }

  Box readBox(std::int64_t position, std::int64_t parentEnd) {
    ByteReader header = read(position, 8);
    std::uint64_t length = header.u32();
    Box box{header.u32(), position + 8, parentEnd};
    // A length of 1 announces the real one in the next eight bytes.
    if (length == 1) {
      length = read(box.begin, 8).u64();
      box.begin += 8;
    }
    // The length includes the header: 20 at position 100 gives contents from 108 to 120. With 0,
    // or a length that reaches the parent's end or passes it, the box ends with its parent.
    if (length != 0 && length < std::uint64_t(parentEnd - position))
      box.end = position + std::int64_t(length);
    if (box.end < box.begin) throw DataError("JPEG 2000 box without a length");
    return box;
  }

  void take(const Box& box, int depth) {
    switch (box.type) {
      case boxType("jp2h"):
      case boxType("jplh"):
      case boxType("res "):
        // The limit keeps nested boxes from driving the recursion ever deeper. "cgrp" below needs
        // none, as it is entered only once.
        if (depth < deepestBox) collectFrom(box.begin, box.end, depth + 1);
        break;
      case boxType("cgrp"):
        // The first layer's own colours replace those that hold for the whole file.
        if (std::exchange(hasLayerColors_, true)) break;
        boxes_.colorMethod = Jp2Boxes::ColorMethod::none;
        boxes_.profile.clear();
        collectFrom(box.begin, box.end, depth + 1);
        break;
      case boxType("jp2c"):
        boxes_.codestreamPosition = box.begin;
        boxes_.codestreamLength = box.end - box.begin;
        break;
      case boxType("colr"):
        takeColor(box);
        break;
      case boxType("pclr"):
        boxes_.hasPalette = true;
        break;
      case boxType("resc"):
        takeResolution(box);
        break;
      default:
        break;
    }
  }

  void takeColor(const Box& box) {
    // The first description counts, unless a "cgrp" box has reset the method since.
    if (boxes_.colorMethod != Jp2Boxes::ColorMethod::none) return;
    ByteReader color = read(box.begin, box.end - box.begin);
    boxes_.colorMethod = Jp2Boxes::ColorMethod(color.u8());
    color.skip(2);
    if (boxes_.colorMethod == Jp2Boxes::ColorMethod::enumerated) {
      boxes_.colorSpace = color.u32();
    } else {
      const auto profile = color.bytes(color.remaining());
      boxes_.profile.assign(profile.begin(), profile.end());
    }
  }

  void takeResolution(const Box& box) {
    ByteReader resolution = read(box.begin, 10);
    // Vertical values come first. 30000 / 254 with an exponent of 2 gives about 11811 pixels per
    // metre, or 300 per inch.
    const double yNumerator = resolution.u16(), yDenominator = resolution.u16();
    const double xNumerator = resolution.u16(), xDenominator = resolution.u16();
    const auto yExponent = std::int8_t(resolution.u8()), xExponent = std::int8_t(resolution.u8());
    // Both resolutions then stay 0, which means "not there".
    if (yDenominator == 0 || xDenominator == 0) return;
    boxes_.yPixelsPerMeter = yNumerator / yDenominator * std::pow(10, yExponent);
    boxes_.xPixelsPerMeter = xNumerator / xDenominator * std::pow(10, xExponent);
  }

  /// The reader is good until the next call.
  ByteReader read(std::int64_t position, std::int64_t count) {
    buffer_ = readBytesAt(stream_, position, std::uint64_t(count));
    return ByteReader(buffer_, ByteOrder::big);
  }

  CblFileStream& stream_;
  Jp2Boxes boxes_;
  bool hasLayerColors_ = false;
  std::vector<std::byte> buffer_;
};

}  // namespace

Jp2Boxes readJp2Boxes(CblFileStream& stream) {
  return BoxCollector(stream).collect();
}
