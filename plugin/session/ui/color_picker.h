#pragma once

#include <optional>

#include "imaging/bitmap.h"

class QWidget;
class Session;

/// Lets the user choose a colour, with the host's picker where it has one. It gives nothing after a cancel.
std::optional<RgbColor> pickColor(QWidget* owner, Session& session, RgbColor color);
