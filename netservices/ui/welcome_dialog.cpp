/*
 * Shows the welcome window, whose buttons open web pages or a local document, and returns whether
 * it should appear at the next start. The constructor looks for the document first, because the
 * result decides both the text of the document button and what a click on it opens. Clicks arrive
 * in `onCommand`: the links leave the dialog open, and the proceed button ends it as an OK.
 */
#include "netservices/ui/welcome_dialog.h"

#include <QPainter>
#include <QToolButton>
#include <algorithm>

#include "netservices/ui/web_pages.h"
#include "platform/configuration.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "widgets/dialog_items.h"
#include "widgets/literal_text.h"
#include "widgets/look/artwork.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int welcomeTips = 1015;

/// The text belongs to the button, so that a click on it counts too.
Node welcomeButton(int id, const char* art, const std::string& text) {
  // `make` runs after this function has returned, so the lambda copies its values. `art` is copied
  // as a pointer and must point to text that lives on, as a string literal does.
  return {.id = id, .make = [=] {
            constexpr int symbolSide = 32, height = 42;
            auto* button = new QToolButton;
            button->setAutoRaise(true);
            button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            button->setIcon(artwork(art));
            button->setIconSize({symbolSide, symbolSide});
            button->setText(literalText("  " + text));
            button->setFixedHeight(height);
            // With `Minimum` the button can grow to the width of the column but not become
            // narrower than its content.
            button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
            return button;
          }};
}

Node welcomePicture() {
  constexpr QSize size(240, 260);
  return canvas(0, size,
                [](QPainter& painter, QSize area) {
                  artwork("welcome").paint(&painter, {{}, area});
                })
      .with([size](QWidget& area) { area.setFixedSize(size); });
}

}  // namespace

// `findLocalDocument` reads `caller_`, so `caller_` has to be initialized before `document_`.
CblWelcomeDialog::CblWelcomeDialog(QWidget* owner, const ServiceCaller& caller, bool showsAtStart)
    : CblDialog(owner, stringText(Text::welcomeTitle)), caller_(caller), document_(findLocalDocument()) {
  // The press text needs a press document. An upgrade document and no document at all share the
  // other text, since the button then leads to the upgrade either way.
  const std::string documentText =
      document_ && document_->isForPress ? stringText(Text::welcomePress) : stringText(Text::welcomeUpgrade);
  setContent(
      row({welcomePicture(),
           column({welcomeButton(features, "welcome-features", stringText(Text::welcomeFeatures)),
                   welcomeButton(documentation, "welcome-movies", stringText(Text::welcomeDocumentation)),
                   welcomeButton(tips, "welcome-tips", stringText(Text::welcomeAdvice)),
                   welcomeButton(document, "welcome-document", documentText),
                   welcomeButton(proceed, "welcome-proceed", stringText(Text::welcomeProceed)), space(),
                   check(showAtStart, stringText(Text::welcomeAtStart))})}));
  setItemCheck(*this, showAtStart, showsAtStart);
  registerDialogToolTips(*this, welcomeTips);
  findItem(proceed)->setFocus();
  // Tool buttons can't be the default button of a dialog, so Return is bound to proceeding here.
  // The Enter key of the keypad is a key of its own with its own modifier and needs a second
  // entry.
  static constexpr Accelerator keys[] = {{Qt::Key_Return, proceed},
                                         {Qt::KeypadModifier | Qt::Key_Enter, proceed}};
  addAccelerators(keys);
}

std::optional<CblWelcomeDialog::LocalDocument> CblWelcomeDialog::findLocalDocument() const {
  const std::string setFolder = configurationValue("Documentation", "path");
  // Takes the tag up to its first hyphen: "Home Office-x" gives "Home Office", and then
  // "Press_Home_Office.pdf". Without a hyphen `find` returns `npos` and the whole tag is used.
  std::string edition = caller_.editionTag.substr(0, caller_.editionTag.find('-'));
  std::ranges::replace(edition, ' ', '_');
  // The press document is tried first, so it wins when both files exist.
  for (const bool isForPress : {true, false}) {
    const std::string name = (isForPress ? "Press_" : "Upgrade_") + edition + ".pdf";
    const std::string path = joinPath(setFolder.empty() ? getModuleFolder() : setFolder, name);
    // Part of the name comes from the caller, so it must be a plain file name before the disk is
    // asked for it.
    if (isPlainFileName(name) && fileExists(path)) return LocalDocument{path, isForPress};
  }
  return std::nullopt;
}

void CblWelcomeDialog::onCommand(int id) {
  switch (id) {
    case features:
      return openOnDesktop(this, featuresPage(caller_));
    case documentation:
      return openOnDesktop(this, documentationPage(caller_));
    case tips:
      return openOnDesktop(this, forumPage(caller_));
    case document:
      // Without a local document the same button opens the upgrade page on the web.
      if (!document_) return openUpgradePage(this, caller_);
      return openOnDesktop(this, QUrl::fromLocalFile(QString::fromStdString(document_->path)));
    default:
      // Proceeding becomes `okCommand`, and the base class deals with that and with other ids such
      // as the check box.
      CblDialog::onCommand(id == proceed ? okCommand : id);
  }
}

bool runWelcomeDialog(QWidget* owner, const ServiceCaller& caller, bool showsAtStart) {
  CblWelcomeDialog dialog(owner, caller, showsAtStart);
  // The result isn't needed: the check box counts however the dialog was closed, and it can still
  // be read because the dialog object lives until the return.
  dialog.runModal();
  return isItemChecked(dialog, CblWelcomeDialog::showAtStart);
}
