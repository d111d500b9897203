#pragma once

#include <QString>
#include <string>

class QWidget;

// What a control shows, whatever its kind. One that says the same already is left alone, with what the user
// is typing.

/// The value of a slider or number field, 0 or 1 for a check box, the place from 0 of the chosen entry, tab
/// or state. A control of the program's own takes part with a `Q_PROPERTY(... USER true)`.
double getItemNumber(const QWidget& item);
void setItemNumber(QWidget& item, double number);

/// Texts pasted from tables and mails bring tabs and line breaks into fields of one line, which show them as
/// spaces, or not at all.
QString asOneLine(const QString& text);
std::string getItemText(const QWidget& item);
void setItemText(QWidget& item, const std::string& text);

/// An item is seen when neither it nor its row is hidden.
void setItemShown(QWidget& item, bool show);
void setItemRowShown(QWidget& item, bool show);
