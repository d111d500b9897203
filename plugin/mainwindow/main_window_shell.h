#pragma once

#include <QRect>
#include <string>

class QDockWidget;
class QWidget;

/// What commands and panels may ask of the window around the preview.
class MainWindowShell {
 public:
  virtual QWidget* widget() = 0;
  /// Gives a place on the screen, beside the picture, over the palette.
  virtual QRect dialogPlace() const = 0;

  /// Attaches `content` to the right side, below the panels that are there; the window owns it from now on.
  /// The user can tear it off, and `name` is what its place is remembered by. The palette is the first.
  virtual QDockWidget* addPanel(const std::string& name, const std::string& title, QWidget* content,
                                bool closable = false) = 0;
  /// Stands in parentheses behind the title: the channels that the preview shows.
  virtual void setTitleNote(const std::string& note) = 0;
  /// In the status line, until the pointer comes to a control.
  virtual void showHint(const std::string& text) = 0;
  /// The same for a side effect that the user may not expect: it stays long enough to be read.
  virtual void showNote(const std::string& text) = 0;
  /// Ends the window. With `delivers` the host gets the current frame.
  virtual void finish(bool delivers) = 0;

 protected:
  ~MainWindowShell() = default;
};
