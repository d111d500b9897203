#pragma once

#include <QRect>
#include <functional>
#include <string>

class QWidget;

/// Lets the user edit a text where it stands, at `place` in `parent`. Whatever else he turns to, a click or a
/// key, finds the text kept; only Escape gives it up. Enter confirms, also a text of several lines: all of it
/// is selected, and a new line would replace it; with Shift, one begins.
///
/// `keep` gets a text that has changed. While it answers false, the field stays, and what would end it waits.
void showTextEntry(QWidget& parent, const QRect& place, const std::string& text,
                   std::function<bool(const std::string& typed)> keep);
