#include "print/dialog/panel/templates_page.h"

#include <cmath>

#include "print/dialog/panel/template_list.h"
#include "print/layout/templates.h"
#include "widgets/controls/number_field.h"
#include "widgets/dialog_items.h"

TemplatesPage::TemplatesPage(PrintDesk* desk) : PanelPart(desk) {
  using Settings = PrintDialogSettings;
  constexpr int fewest = 2, most = 99;
  setContent(column(
      {control<TemplateList>(templates, desk).stretched(),
       row({button(fromPage, "Neues Template von Seite").stretched(), button(remove, "Template löschen")}),
       check(toNewPages, "Template auf neue Seiten anwenden")
           .bound(settings_, &Settings::applyTemplateToNewPages),
       group(generator, "Layout erzeugen",
             {row({label("X:"), number(columns, fewest, most).bound(countsEdit_, &Point::x), label("Y:"),
                   number(rows, fewest, most).bound(countsEdit_, &Point::y), space(),
                   button(generate, "Erzeugen")})}),
       group(adapting, "Template anpassen",
             {row({label("Min. Rand:"), marginField(), unitLabel(marginUnit), space()}),
              check(crop, "passend Beschneiden").bound(settings_, &Settings::cropToFit),
              check(rotate, "passend Rotieren").bound(settings_, &Settings::rotateToFit),
              check(fitToPaper, "An Papier anpassen").bound(settings_, &Settings::fitToPaper)}),
       row({button(toAllPages, "Auf alle Seiten anwenden").stretched(), button(undo, "Undo")})}));
  for (const Item id : {columns, rows, margin}) item<CblNumberField>(*this, id)->undoByItself();
  registerDialogToolTips(*this, printPanelTips);
  connect(&editor_, &LayoutEditor::changed, this, &TemplatesPage::enableButtons);
  connect(&editor_, &LayoutEditor::settingsChanged, this, &TemplatesPage::enableButtons);
}

Node TemplatesPage::marginField() {
  constexpr double widest = 9999;
  return number(margin, 0, 999.9, 2)
      .bound(
          settings_,
          [](const PrintDialogSettings& settings) {
            return settings.minimumMargins.x / millimetersPer(settings.unit);
          },
          [=](PrintDialogSettings& settings, double shown) {
            const int millimeters = int(std::lround(std::min(shown * millimetersPer(settings.unit), widest)));
            settings.minimumMargins = {millimeters, millimeters};
          });
}

void TemplatesPage::showEvent(QShowEvent* event) {
  PanelPart::showEvent(event);
  enableButtons();
}

void TemplatesPage::enableButtons() {
  if (!isVisible()) return;
  const CblTemplateEntry* current = desk_.commands.currentTemplate();
  for (const Item id : {toAllPages, crop, rotate}) enableDlgItem(*this, id, current != nullptr);
  enableDlgItem(*this, fitToPaper, current && current->record.type == onReferencePage);
  enableDlgItem(*this, remove, current && current->isUsersOwn());
  enableDlgItem(*this, fromPage, !editor_.page().elements.empty());
  enableDlgItem(*this, undo, editor_.canUndo());
}

void TemplatesPage::onCommand(int id) {
  LayoutCommands& commands = desk_.commands;
  switch (id) {
    case generate:
      return commands.generateGridLayout(counts_.x, counts_.y);
    case fromPage:
      return commands.makeTemplateOfPage();
    case remove:
      return commands.deleteCurrentTemplate();
    case toAllPages:
      return commands.applyTemplateToAllPages();
    case undo:
      return editor_.undo();
    case crop:
    case rotate:
    case fitToPaper:
      return commands.applyCurrentTemplate();
    case toNewPages:
      return settings_.change([](PrintDialogSettings& settings) {
        if (!settings.applyTemplateToNewPages) settings.lastTemplateName.clear();
      });
  }
}

/// Only the cells of a photo size depend on the margin; those of another template stay as the user left them.
void TemplatesPage::onChangeSettled(int id) {
  const CblTemplateEntry* current = desk_.commands.currentTemplate();
  if (id == margin && current && current->record.type == photoSize) desk_.commands.applyCurrentTemplate();
}
