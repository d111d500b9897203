#pragma once

#include <QObject>
#include <QWidget>

#include "print/proof/proof_setup.h"

/// The program's one proofing set-up, which the main preview and the print dialog both follow.
class Proofing : public QObject {
  Q_OBJECT

 public:
  /// Takes the stored settings. Their files are read by `reload`.
  Proofing(TaggedRecordFile& appStore, std::string folder, QObject* parent = nullptr);

  const ProofSetup& setup() const { return setup_; }
  const std::string& folder() const { return folder_; }

  /// Reads the files anew. One that can't be used is told to the user, and proofing goes off.
  void reload(QWidget* owner);
  /// Stores the settings, and reads the files when they name others.
  void change(const ProofSettings& settings, QWidget* owner);

 signals:
  void changed();

 private:
  void load(const ProofSettings& settings, QWidget* owner);

  TaggedRecordFile& store_;
  std::string folder_;
  ProofSettings chosen_;  ///< by the user; `setup_` may do without a file that is missing for once
  ProofSetup setup_;
};
