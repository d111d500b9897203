#pragma once

#include <QPointer>
#include <functional>
#include <optional>

#include "print/ui/text/text_editor.h"
#include "widgets/dialog.h"

/// The row of formats above the page, while a text is edited.
class CblTextFormatBar : public CblDialog {
 public:
  enum Item {
    placeholders = 1473,
    font = 1537,
    color = 1540,
    left,
    center,
    right,
    justified,
    bold,
    italic,
    underline = 1548,
    below,
    above
  };

  CblTextFormatBar();

  /// Acts on this editor from now on. A free text has no placement.
  void attach(TextEditor& editor, std::optional<TextPlacement> placement);

  std::function<void(TextPlacement)> onPlacement;

 private:
  void onCommand(int id) override;
  void toggle(bool TextFont::*style);
  void chooseFont();
  void chooseColor();
  void showFormats();

  QPointer<TextEditor> editor_;
  std::optional<TextPlacement> placement_;
};
