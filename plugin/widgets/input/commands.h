#pragma once

#include <QKeyCombination>
#include <span>
#include <string>

class CblDialog;
class QAction;
class QMenu;

// Commands that every dialog knows.
inline constexpr int okCommand = 1;
inline constexpr int cancelCommand = 2;  ///< also sent by Escape and the close box
inline constexpr int undoCommand = 40001;
inline constexpr int closeWindowCommand = 40007;

/// A key that sends a command.
struct Accelerator {
  QKeyCombination key;
  int command;
};

/// The keys of every window, and those that the job manager has besides. Text fields keep the keys that they
/// edit with.
extern const std::span<const Accelerator> mainAccelerators;
extern const std::span<const Accelerator> jobManagerAccelerators;

/// The command of a pressed key, 0 when the table has none.
int findAccelerator(std::span<const Accelerator> table, QKeyCombination pressed);

/// Appends an entry that sends `command` to `dialog`.
QAction* addCommand(QMenu& menu, CblDialog& dialog, int command, const std::string& text);
