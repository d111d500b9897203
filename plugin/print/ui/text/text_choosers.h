#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <string>

#include "print/page/page.h"

// The choosers give nothing after a cancel. `show` gets each choice while the user is still trying.

/// The colour stays as it is.
std::optional<TextFont> chooseTextFont(QWidget* owner, const TextFont& font,
                                       const std::function<void(const TextFont&)>& show);
std::optional<PageColor> chooseTextColor(QWidget* owner, PageColor color,
                                         const std::function<void(PageColor)>& show);
/// Shows the menu of placeholders below `anchor` and gives the chosen token.
std::optional<std::string> choosePlaceholder(QWidget& anchor);
