#include "print/ui/proof/proofing.h"

#include <utility>

#include "widgets/standard/alerts.h"

Proofing::Proofing(TaggedRecordFile& appStore, std::string folder, QObject* parent)
    : QObject(parent),
      store_(appStore),
      folder_(std::move(folder)),
      chosen_(loadProofSettings(appStore)),
      setup_{chosen_} {}

void Proofing::reload(QWidget* owner) {
  // A proof in use never changes to another file unasked. What stands in for a missing one isn't chosen by
  // that.
  load(chosen_.isActive ? chosen_ : withListedNames(chosen_, folder_), owner);
}

void Proofing::change(const ProofSettings& settings, QWidget* owner) {
  const ProofSettings& former = setup_.settings;
  if (settings.wedgeName != former.wedgeName || settings.referenceName != former.referenceName)
    return load(chosen_ = settings, owner);
  setup_.settings = settings;
  setup_.settings.isActive = setup_.isOn();
  const ProofSettings before = std::exchange(chosen_, setup_.settings);
  if (!chosen_.isActive) chosen_.wedgeName = before.wedgeName, chosen_.referenceName = before.referenceName;
  saveProofSettings(store_, chosen_);
  emit changed();
}

void Proofing::load(const ProofSettings& settings, QWidget* owner) {
  std::string problem;
  const bool wasActive = settings.isActive;
  setup_ = loadProofSetup(settings, folder_, problem);
  chosen_.isActive = setup_.settings.isActive;
  saveProofSettings(store_, chosen_);
  emit changed();
  if (!problem.empty())
    showAlertDialog(owner, AlertIcon::warning, problem, wasActive ? "Tessaly wurde ausgeschaltet." : "");
}
