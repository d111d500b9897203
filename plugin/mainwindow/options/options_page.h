#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "mainwindow/options/options_edit.h"
#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/dialog_items.h"

/// What the pages of the options dialog share. Each has item ids of its own.
class OptionsPage : public CblDialog {
 protected:
  using Options = PreferencesRecord;

  explicit OptionsPage(OptionsEdit& options) : CblDialog(nullptr, {}), options_(options) {}

  void onChangeStart(int) override { options_.noteUndo(); }

  template <class Field>
  Node switchRow(int id, const std::string& text, Field field) const {
    return check(id, text).bound(options_, field);
  }
  /// It serves an option that says what is not done.
  Node inverseSwitch(int id, const std::string& text, bool Options::*field) const {
    return check(id, text).bound(
        options_, [field](const Options& options) { return !(options.*field); },
        [field](Options& options, bool isChecked) { options.*field = !isChecked; });
  }
  /// It serves an option whose values count from 1.
  template <class Number>
  Node countingCombo(int id, const std::vector<std::string>& entries, Number Options::*field) const {
    return combo(id, entries)
        .bound(
            options_, [field](const Options& options) { return int(options.*field) - 1; },
            [field](Options& options, int entry) { options.*field = Number(entry + 1); });
  }
  static std::vector<std::string> texts(std::initializer_list<Text> entries) {
    std::vector<std::string> all;
    for (const Text entry : entries) all.push_back(stringText(entry));
    return all;
  }

  void disableWhileEditingJob(std::initializer_list<int> ids) const {
    if (!options_.links().isEditingJob) return;
    for (const int id : ids) enableDlgItem(*this, id, false);
  }

  OptionsEdit& options_;
};

Node generalOptionsPage(int id, OptionsEdit& options);
Node automaticOptionsPage(int id, OptionsEdit& options);
Node colorOptionsPage(int id, OptionsEdit& options);
Node specialOptionsPage(int id, OptionsEdit& options);

/// Tells how strongly the automatic moves the mid-tones of dark and of light pictures; the preview shows it.
void runMiddleFactorDialog(QWidget* owner, OptionsEdit& options);
void runLampControlDialog(QWidget* owner, OptionsEdit& options);
