#pragma once

#include <QActionGroup>
#include <QMenu>
#include <QPushButton>
#include <string>

/// A button that opens a menu and remembers the entry chosen last. `clicked` comes with the choice, so that a
/// dialog gets it as the command of the button.
class CblMenuButton : public QPushButton {
 public:
  explicit CblMenuButton(const std::string& text = {});

  void clearMenu() { menu()->clear(); }
  void addEntry(int id, const std::string& text, bool enabled = true);
  void addSeparator() { menu()->addSeparator(); }

  /// 0 before the first choice. The entry has a mark in the menu.
  int choice() const { return choice_; }
  void setChoice(int id);
  /// Empty when there is no such entry.
  std::string entryText(int id) const;

 private:
  QAction* findEntry(int id) const;

  QActionGroup entries_;
  int choice_ = 0;
};
