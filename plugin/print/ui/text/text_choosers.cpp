#include "print/ui/text/text_choosers.h"

#include <QColorDialog>
#include <QFontDialog>
#include <QFontInfo>
#include <algorithm>

#include "print/page/stored_text.h"
#include "print/painter/text_document.h"
#include "print/text/placeholders.h"
#include "print/ui/place_over_panel.h"
#include "widgets/windows/popup.h"

std::optional<TextFont> chooseTextFont(QWidget* owner, const TextFont& font,
                                       const std::function<void(const TextFont&)>& show) {
  QFont first = charFormatOf(font).font();
  first.setFamilies({QFontInfo(first).family()});
  first.setPointSizeF(font.points);
  QFontDialog dialog(owner);
  dialog.setOptions(QFontDialog::DontUseNativeDialog | QFontDialog::ScalableFonts);
  dialog.setCurrentFont(first);
  dialog.move(placeOverPanel(dialog));
  // The dialog shows the stand-in of a missing font and whole sizes, which must not count as the user's
  // choice.
  const auto fontOf = [&, shown = dialog.currentFont()](const QFont& chosen) {
    return TextFont{chosen.family() == shown.family() ? font.name : chosen.family().toStdString(),
                    chosen.pointSize() == shown.pointSize()
                        ? font.points
                        : std::clamp<double>(chosen.pointSize(), smallestFontPoints, largestFontPoints),
                    chosen.bold() == shown.bold() ? font.bold : chosen.bold(),
                    chosen.italic() == shown.italic() ? font.italic : chosen.italic(),
                    chosen.underline(),
                    chosen.strikeOut(),
                    font.color};
  };
  QObject::connect(&dialog, &QFontDialog::currentFontChanged,
                   [&](const QFont& chosen) { show(fontOf(chosen)); });
  if (dialog.exec() != QDialog::Accepted) return {};
  return fontOf(dialog.selectedFont());
}

std::optional<PageColor> chooseTextColor(QWidget* owner, PageColor color,
                                         const std::function<void(PageColor)>& show) {
  QColorDialog dialog(owner);
  dialog.setOption(QColorDialog::DontUseNativeDialog);
  dialog.setCurrentColor(toQColor(color));
  dialog.move(placeOverPanel(dialog));
  QObject::connect(&dialog, &QColorDialog::currentColorChanged,
                   [&](const QColor& chosen) { show(toPageColor(chosen)); });
  if (dialog.exec() != QDialog::Accepted) return {};
  return toPageColor(dialog.selectedColor());
}

std::optional<std::string> choosePlaceholder(QWidget& anchor) {
  MenuEntries menu;
  std::vector<std::string_view> tokens;
  for (const PlaceholderGroup& group : placeholderGroups()) {
    if (group.heading != Text::none) menu.push_back({.text = stringText(group.heading)});
    MenuEntries& entries = group.heading == Text::none ? menu : menu.back().entries;
    for (const PlaceholderEntry& entry : group.entries) {
      tokens.push_back(entry.token);
      const std::string text = stringText(entry.label);
      entries.push_back({int(tokens.size()), text.substr(0, text.find_last_not_of(": ") + 1)});
    }
  }
  const int chosen = choosePopupEntry(anchor, menu);
  if (chosen == 0) return {};
  return std::string(tokens[std::size_t(chosen - 1)]);
}
