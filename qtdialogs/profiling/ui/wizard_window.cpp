#include "qtdialogs/profiling/ui/wizard_window.h"

#include <QLabel>
#include <QLineEdit>

#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"

void WizardWindow::setPages(const std::vector<Page>& pages, QSize pageSize, const Nodes& beside,
                            std::map<int, std::string> hints) {
  const int twoLines = 2 * fontMetrics().lineSpacing();
  const auto atTop = [](QWidget& text) { static_cast<QLabel&>(text).setAlignment(Qt::AlignTop); };
  Nodes parts{
      row({column({headline(title), paragraph(subtitle).with(atTop).atLeast(0, twoLines)}).stretched(),
           picture(0, "printer-profile", 40)}),
      separator()};
  for (int id = firstPage; const Page& each : pages) {
    titles_.emplace_back(each.title, each.subtitle);
    parts.push_back(
        panel(id++, {column(each.content), space()}).atLeast(pageSize.width(), pageSize.height()));
  }
  Nodes buttons = beside;
  buttons.insert(buttons.end(), {space(), button(cancelCommand, "Abbrechen"), button(back, "Zurück"),
                                 defaultButton(next, "Weiter")});
  parts.insert(parts.end(), {separator(), row(buttons)});
  setContent(column(parts));

  hints.insert({{back, "Zur vorigen Seite"},
                {next, "Zur nächsten Seite; auf der letzten abschließen"},
                {cancelCommand, "Das Fenster schließen"}});
  registerDialogToolTips(*this, 0, [hints](int id) {
    return hints.contains(id) ? std::optional(Hint{hints.at(id)}) : std::nullopt;
  });
  showPage(0);
}

void WizardWindow::showPage(std::size_t page) {
  current_ = page;
  // Two pages at once, even for a moment, would make the window twice as high.
  for (std::size_t i = 0; i < titles_.size(); ++i) showDlgItem(*this, firstPage + int(i), false);
  showDlgItem(*this, firstPage + int(page), true);
  setDlgItemText(*this, title, titles_[page].first);
  setDlgItemText(*this, subtitle, titles_[page].second);
  setDlgItemText(*this, next, page + 1 < titles_.size() ? "Weiter" : "Abschließen");
  updateButtons();
  // Qt would move it on to "Abbrechen", and Enter would close the window.
  focusPage();
}

void WizardWindow::updateButtons() {
  enableDlgItem(*this, back, current_ > 0);
  enableDlgItem(*this, next, isComplete());
}

void WizardWindow::focusPage() {
  QWidget* wanted = findItem(next)->isEnabled() ? findItem(next) : nullptr;
  for (QWidget* control : findItem(firstPage + int(current_))->findChildren<QWidget*>()) {
    if (!control->isEnabled() || !(control->focusPolicy() & Qt::TabFocus)) continue;
    if (qobject_cast<QLineEdit*>(control)) return control->setFocus();
    if (!wanted) wanted = control;
  }
  if (wanted) wanted->setFocus();
}

void WizardWindow::onCommand(int id) {
  if (id == back && current_ > 0) {
    showPage(current_ - 1);
  } else if (id == next || id == okCommand) {
    if (!isComplete()) return;
    current_ + 1 < titles_.size() ? showPage(current_ + 1) : accept();
  } else {
    CblDialog::onCommand(id);
  }
}
