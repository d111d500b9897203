#include "print/ui/proof/proofing.h"

#include "widgets/standard/alerts.h"

Proofing::Proofing(TaggedRecordFile& appStore, std::string folder, QObject* parent)
    : QObject(parent), store_(appStore), folder_(std::move(folder)), setup_{loadProofSettings(appStore)} {}

void Proofing::reload(QWidget* owner) {
  // A proof in use never changes to another file unasked.
  load(setup_.settings.isActive ? setup_.settings : withListedNames(setup_.settings, folder_), owner);
}

void Proofing::change(const ProofSettings& settings, QWidget* owner) {
  const ProofSettings& former = setup_.settings;
  if (settings.wedgeName != former.wedgeName || settings.referenceName != former.referenceName)
    return load(settings, owner);
  setup_.settings = settings;
  setup_.settings.isActive = setup_.isOn();
  saveProofSettings(store_, setup_.settings);
  emit changed();
}

void Proofing::load(const ProofSettings& settings, QWidget* owner) {
  std::string problem;
  const bool wasActive = settings.isActive;
  setup_ = loadProofSetup(settings, folder_, problem);
  saveProofSettings(store_, setup_.settings);
  emit changed();
  if (!problem.empty())
    showAlertDialog(owner, AlertIcon::warning, problem, wasActive ? "Tessaly wurde ausgeschaltet." : "");
}
