#pragma once

#include <QCursor>
#include <QIcon>
#include <string>

/// A picture by its number in the table of artwork (resources/art.txt) or by the name of its file in
/// resources/art. It is sharp at every size and has the colours of a light or dark window. The result is
/// empty for 0; one that doesn't exist is a mistake, which stops a build with checks. For a label:
/// `artwork("stop").pixmap(36)`.
QIcon artwork(int number);
QIcon artwork(const std::string& name);

/// The same as a mouse pointer; the arrow when there is none.
QCursor artworkCursor(int number);
