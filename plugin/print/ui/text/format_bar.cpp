#include "print/ui/text/format_bar.h"

#include "platform/string_table.h"
#include "print/ui/text/text_choosers.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int formatBarTips = 572;
using BarItem = CblTextFormatBar::Item;

constexpr std::pair<BarItem, TextAlignment> alignmentButtons[] = {
    {BarItem::left, TextAlignment::left},
    {BarItem::center, TextAlignment::center},
    {BarItem::right, TextAlignment::right},
    {BarItem::justified, TextAlignment::justified}};
constexpr std::pair<BarItem, bool TextFont::*> styleButtons[] = {{BarItem::bold, &TextFont::bold},
                                                                 {BarItem::italic, &TextFont::italic},
                                                                 {BarItem::underline, &TextFont::underline}};

}  // namespace

CblTextFormatBar::CblTextFormatBar() : CblDialog(nullptr, stringText(Text::textSettingsTitle)) {
  // The caret stays in the text.
  setContent(row({button(font, stringText(Text::textSettingsFont)),
                  button(color, stringText(Text::textSettingsColor)), toolButton(left, "text-left"),
                  toolButton(center, "text-center"), toolButton(right, "text-right"),
                  toolButton(justified, "text-justified"), toolButton(bold, "text-bold"),
                  toolButton(italic, "text-italic"), toolButton(underline, "text-underline"),
                  toolButton(below, "text-below"), toolButton(above, "text-above"),
                  button(placeholders, "Meta").opensMenu(), space()})
                 .with([](QWidget& control) { control.setFocusPolicy(Qt::NoFocus); }));
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  registerDialogToolTips(*this, formatBarTips);
}

void CblTextFormatBar::attach(TextEditor& editor, std::optional<TextPlacement> placement) {
  editor_ = &editor;
  placement_ = placement;
  for (const Item id : {below, above, placeholders}) enableDlgItem(*this, id, placement.has_value());
  connect(&editor, &TextEditor::changed, this, &CblTextFormatBar::showFormats);
  showFormats();
}

void CblTextFormatBar::onCommand(int id) {
  if (!editor_) return;
  for (const auto& [button, alignment] : alignmentButtons)
    if (id == button) editor_->setCurrentAlignment(alignment);
  for (const auto& [button, style] : styleButtons)
    if (id == button) toggle(style);
  if (id == font) chooseFont();
  if (id == color) chooseColor();
  if (id == below || id == above)
    onPlacement(*(placement_ = id == below ? TextPlacement::below : TextPlacement::above));
  if (id == placeholders) {
    if (const auto token = choosePlaceholder(*findItem(placeholders)); token && editor_)
      editor_->insertText(*token);
  }
  showFormats();
  if (editor_) editor_->setFocus();
}

void CblTextFormatBar::toggle(bool TextFont::*style) {
  const TextFont from = editor_->currentFont();
  TextFont to = from;
  to.*style = !(from.*style);
  editor_->changeFont(from, to);
}

void CblTextFormatBar::chooseFont() {
  const TextFont from = editor_->currentFont();
  const auto show = [&](const TextFont& to) {
    if (!editor_) return;
    editor_->takeBackTrial();
    if (to != from) editor_->changeFont(from, to, true);
  };
  editor_->beginTrial();
  show(chooseTextFont(window(), from, show).value_or(from));
}

void CblTextFormatBar::chooseColor() {
  const TextFont first = editor_->currentFont();
  const auto show = [&](std::optional<PageColor> chosen) {
    if (!editor_) return;
    editor_->takeBackTrial();
    // All of the selection takes the colour, even when the character at the caret has it already.
    if (chosen) editor_->changeFont({.color = {std::uint8_t(~chosen->red)}}, {.color = *chosen}, true);
  };
  editor_->beginTrial();
  show(chooseTextColor(window(), first.color, show));
}

void CblTextFormatBar::showFormats() {
  if (!editor_) return;
  for (const auto& [button, alignment] : alignmentButtons)
    setItemCheck(*this, button, editor_->currentAlignment() == alignment);
  for (const auto& [button, style] : styleButtons) setItemCheck(*this, button, editor_->currentFont().*style);
  setItemCheck(*this, below, placement_ == TextPlacement::below);
  setItemCheck(*this, above, placement_ == TextPlacement::above);
}
