#pragma once

#include <QToolButton>
#include <vector>

#include "widgets/windows/popup.h"

/// A symbol to click. It is pressed while it is checked (`setItemCheck`), and has a mark while what it stands
/// for is in use (`setItemInUse`).
class CblToolButton : public QToolButton {
 public:
  explicit CblToolButton(const QIcon& symbol = {});

  bool isInUse() const { return isInUse_; }
  void setInUse(bool inUse);
  /// The mark in its corner tells those that open a menu from those that act at once.
  void setOpensMenu(bool opensMenu);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  bool isInUse_ = false;
  bool opensMenu_ = false;
};

/// Shows one symbol for each state; a click goes on to the next.
class CblStateButton : public CblToolButton {
  Q_OBJECT
  Q_PROPERTY(int state READ state WRITE setState USER true)
 public:
  explicit CblStateButton(std::vector<QIcon> symbols);

  /// The states count from 0.
  int state() const { return state_; }
  void setState(int state);

 protected:
  void nextCheckState() override { setState((state_ + 1) % static_cast<int>(symbols_.size())); }

 private:
  std::vector<QIcon> symbols_;
  int state_ = 0;
};

/// It offers one of several tools. A click uses the one that is shown; its corner, a long press, the right
/// button and the down key offer all. Both send the button's command, and `choice` says which tool is meant.
class CblSplitButton : public CblToolButton {
  Q_OBJECT
  Q_PROPERTY(int choice READ choice WRITE setChoice USER true)
 public:
  explicit CblSplitButton(MenuEntries entries);

  /// The id of an entry; the first one's at first.
  int choice() const { return choice_; }
  void setChoice(int id);
  void setEntries(MenuEntries entries);

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void offerEntries();

  MenuEntries entries_;
  int choice_ = 0;
};
