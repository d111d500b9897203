#pragma once

#include <QString>
#include <string>

// Buttons, groups, tabs and menus take "&" for the mark of an access key. The program's texts mean the sign
// itself, as in "Übersicht & Album".

inline QString literalText(const std::string& text) {
  return QString::fromStdString(text).replace('&', "&&");
}

/// The text that a control shows which got it from `literalText`.
inline std::string textOfLiteral(QString shown) {
  return shown.replace("&&", "&").toStdString();
}
