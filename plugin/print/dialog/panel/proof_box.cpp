#include "print/dialog/panel/proof_box.h"

#include "platform/files/files.h"
#include "print/ui/proof/proof_dialogs.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"

namespace {

bool requirePrinterProfile(QWidget* owner, const PrintDesk& desk) {
  if (fileExists(desk.editor.settings().printerProfile)) return true;
  showError(Text::proofNeedsPrinter, owner);
  return false;
}

}  // namespace

ProofBox::ProofBox(PrintDesk* desk) : PanelPart(desk) {
  setContent(
      column({group("Tessaly", {row({button(settings, "Einstellungen..."), label(state), space()})})}));
  findItem(settings)->setToolTip("Zeigt und druckt die Seiten so, wie eine Druckmaschine sie wiedergibt");
  connect(desk->setup.proofing, &Proofing::changed, this, &ProofBox::showState);
  showState();
}

void ProofBox::showState() {
  setDlgItemText(*this, state, desk_.setup.proofing->setup().isOn() ? "aktiv" : "nicht aktiv");
}

void ProofBox::onCommand(int id) {
  // A proof that is on can always be switched off.
  Proofing& proofing = *desk_.setup.proofing;
  if (id == settings && (proofing.setup().isOn() || requirePrinterProfile(window(), desk_)))
    runProofingSettings(window(), proofing);
}

bool confirmPrint(QWidget* owner, const PrintDesk& desk) {
  Proofing* proofing = desk.setup.proofing;
  if (!proofing || !proofing->setup().isOn()) return true;
  proofing->reload(owner);
  if (!proofing->setup().isOn() || !requirePrinterProfile(owner, desk)) return false;
  ProofSettings settings = proofing->setup().settings;
  settings.printerIntent = RenderingIntent(desk.editor.settings().renderingIntent);
  proofing->change(settings, owner);
  return !desk.setup.confirmProof || desk.setup.confirmProof(owner);
}
