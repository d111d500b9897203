#pragma once

#include <utility>
#include <vector>

#include "widgets/node.h"

using DialogItems = std::vector<std::pair<int, QWidget*>>;

/// Makes the controls of `content` and lays them out in `window`. Returns those that have an id.
DialogItems buildDialog(QWidget& window, const Node& content);

/// The dynamic property that says in which row of its dialog a control stands.
inline constexpr char rowProperty[] = "row";
