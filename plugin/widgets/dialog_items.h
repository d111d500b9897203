#pragma once

#include <string>

#include "platform/string_table.h"
#include "widgets/dialog.h"

// Short forms for reading and writing the items of a dialog by id. What is written here never counts as the
// user's change, and an item that says the same already is left alone, with what the user is typing. An id
// that the dialog doesn't have, or that is of another kind, is a mistake: it stops a build with checks.

void enableDlgItem(const CblDialog& dialog, int id, bool enable);
void showDlgItem(const CblDialog& dialog, int id, bool show);
/// Shows or hides everything in the row of an item; the dialog closes up. An item that was hidden by itself
/// stays so.
void showRow(const CblDialog& dialog, int id, bool show);

/// The text of a label, button, group or edit field, or the one that a combo box shows.
std::string getDlgItemText(const CblDialog& dialog, int id);
void setDlgItemText(const CblDialog& dialog, int id, const std::string& text);
/// Another picture from the table of artwork for a button or picture, such as one that shows a state.
void setItemBitmap(const CblDialog& dialog, int id, const Art& art);
/// Marks a tool button whose correction is in use.
void setItemInUse(const CblDialog& dialog, int id, bool inUse);
/// Selects the characters from `start` up to `end`; an end of -1 means all that follow.
void focusAndSelectEditText(const CblDialog& dialog, int id, int start = 0, int end = -1);

/// Numbers in number fields, which have their decimals already, and in texts.
int getDlgItemInt(const CblDialog& dialog, int id);
double getDlgItemFloat(const CblDialog& dialog, int id);
void setDlgItemInt(const CblDialog& dialog, int id, int value);
void setDlgItemFloat(const CblDialog& dialog, int id, double value, int decimals);

/// Check boxes, radio buttons, and buttons that stay pressed.
bool isItemChecked(const CblDialog& dialog, int id);
void setItemCheck(const CblDialog& dialog, int id, bool checked);

/// Sliders, spins and scroll bars. The fraction is 0 at the minimum and 1 at the maximum.
int getSliderPos(const CblDialog& dialog, int id);
void setSliderPos(const CblDialog& dialog, int id, int position);
double getSliderFraction(const CblDialog& dialog, int id);

// Combo boxes. Their entries count from 1; 0 means none.

int comboGetCount(const CblDialog& dialog, int id);
void comboClear(const CblDialog& dialog, int id);
int comboAddString(const CblDialog& dialog, int id, const std::string& text, int data = 0);
void comboInsertString(const CblDialog& dialog, int id, int index, const std::string& text, int data = 0);
/// Appends the entries `firstId` to `lastId` of the string table, as far as they exist.
void addStringRangeToCombo(const CblDialog& dialog, int id, Text first, Text last);
int comboGetItemData(const CblDialog& dialog, int id, int index);
int comboGetSelection(const CblDialog& dialog, int id);
void comboSetSelection(const CblDialog& dialog, int id, int index);
int comboFindText(const CblDialog& dialog, int id, const std::string& text);
/// These select the first entry with the text or data; false when there is none.
bool comboSelectText(const CblDialog& dialog, int id, const std::string& text);
bool comboSelectByData(const CblDialog& dialog, int id, int data);
