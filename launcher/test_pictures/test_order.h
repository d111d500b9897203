#pragma once

#include <optional>
#include <string_view>

#include "interfaces/acquire.h"

class QWidget;

/// How a picture is cut into blocks.
enum class BlockShape { rows, rowsFromBottom, columns, columnsFromRight, tiles, singlePlanes, pixels };

/// What the module is to deliver.
struct TestOrder {
  ImageMode mode = ImageMode::rgb;
  int width = 600, height = 400;
  BlockShape shape = BlockShape::rows;
  int pictures = 1;
  int failingSelector = -1;  ///< answers with `failure`; -1 for none
  int failure = 0;
  int lostBlocks = 0;  ///< that are missing at the end of each picture

  int depth() const;
  int planes() const;
};

/// Reads "mode=11 width=6000 height=4000 shape=2 pictures=3 fail=1 with=-108 lose=1"; what isn't there keeps
/// its usual value.
TestOrder readTestOrder(std::string_view text);
/// Lets a person choose; nothing when he cancels.
std::optional<TestOrder> askForTestOrder(QWidget* owner);
