/*
 * Tests how a dialog that edits the frame settings takes back its changes, and how a preset list
 * inside it saves, applies and shows entries. `TrialDialog` lets both work on one value,
 * `usmStrength`: the number field, the reset and the presets all end up in the same frame. The
 * tests drive the controls as a user would, then compare the bench's frame, its record store and
 * the texts on screen.
 */
#include <gmock/gmock.h>

#include <QComboBox>
#include <QLineEdit>

#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/correction_dialog.h"
#include "workbench/preset_list.h"
#include "workbench/test_workbench.h"

namespace {

enum Item { strength = 1509, strengthNumber = 1207, softShadows = 1203, presetCombo = 1030, drawMask = 1700 };
constexpr RecordType presetType{"Test"}, maskType{"MASK"};

class TrialDialog : public CorrectionDialog {
 public:
  explicit TrialDialog(Workbench& bench) : CorrectionDialog(bench, {.title = "Versuch", .position = 5}) {
    setContent(
        column({combo(presetCombo),
                row({label("Stärke:"), slider(strength, 0, 500).bound(edit(), &FrameSettings::usmStrength),
                     number(strengthNumber)}),
                check(softShadows, "Weich").bound(edit(), &FrameSettings::usmSoftShadows),
                button(drawMask, "Maske"), correctionButtons()}));
    // Puts the records of this type under undo and cancel, as the frame already is. The first test
    // counts them after both.
    keepRecords(bench.appStore(), maskType);
    // A preset holds the bytes of a `short`: `apply` reads them as one, and the second test saves
    // one with `short(20)`. Both sides must keep to that type.
    PresetList::attach(
        *this, presetCombo, bench,
        {.type = presetType,
         .current = [this] { return bytesOfRecord(frame().usmStrength); },
         .apply = [this](const RecordBytes& record) { setStrength(*recordFromBytes<short>(record)); },
         .namePrefix = "Stärke_"});
    show();
  }

 private:
  void setStrength(short value) {
    edit().change([=](FrameSettings& frame) { frame.usmStrength = value; });
  }
  void reset() override { setStrength(0); }
  void onCommand(int id) override {
    if (id == drawMask) {
      // Comes before the write, because undo returns to the state noted here: 0 records, not 1.
      noteUndo();
      workbench().appStore().writeRecord(maskType, 1, 7, "Himmel");
    }
    CorrectionDialog::onCommand(id);
  }
};

void choose(const CblDialog& dialog, const std::string& entry) {
  ASSERT_TRUE(comboSelectText(dialog, presetCombo, entry));
  auto* box = item<QComboBox>(dialog, presetCombo);
  // Qt sends `activated` when the user picks an entry, not when the index is set by program, so it
  // is sent by hand.
  emit box->activated(box->currentIndex());
}

TEST(CorrectionDialog, UndoExchangesTheLastChangeAndCancelBringsBackFrameAndRecords) {
  TestWorkbench bench;
  const FrameSettings before = bench.frame();
  TrialDialog dialog(bench);

  click(dialog, softShadows);
  const FrameSettings clicked = bench.frame();
  EXPECT_NE(clicked, before);
  typeText(dialog, strengthNumber, "321");
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(bench.frame(), clicked) << "a typed number is one change";
  EXPECT_EQ(getSliderPos(dialog, strength), clicked.usmStrength);
  // A second undo exchanges again and so works as a redo: 321 is back.
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(bench.frame().usmStrength, 321);

  click(dialog, drawMask);
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(bench.appStore().countRecords(maskType), 0);
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(bench.appStore().countRecords(maskType), 1);

  click(dialog, resetCommand);
  EXPECT_EQ(bench.frame().usmStrength, 0);
  // Cancel goes back to the state at opening, past all undo steps: the record that the redo
  // restored disappears as well.
  click(dialog, cancelCommand);
  EXPECT_EQ(bench.frame(), before);
  EXPECT_EQ(bench.appStore().countRecords(maskType), 0);
}

TEST(PresetList, SavesAppliesAndShowsTheOneThatMatches) {
  TestWorkbench bench;
  ASSERT_TRUE(savePreset(bench.appStore(), presetType, "Zart", bytesOfRecord(short(20))));
  TrialDialog dialog(bench);
  EXPECT_EQ(getDlgItemText(dialog, presetCombo), "Speichern...");

  typeText(dialog, strengthNumber, "300");
  // Must be set up before the choice, which opens the prompt. OK without typing accepts the
  // proposed name, the prefix with a number.
  whenDialogOpens([](CblDialog& prompt) { click(prompt, okCommand); });
  choose(dialog, "Speichern...");
  EXPECT_EQ(getDlgItemText(dialog, presetCombo), "Stärke_129");

  choose(dialog, "Zart");
  EXPECT_EQ(bench.frame().usmStrength, 20);
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(bench.frame().usmStrength, 300);
  EXPECT_EQ(getDlgItemText(dialog, presetCombo), "Stärke_129");

  // This change comes from outside the dialog. 21 matches neither 20 nor 300, so the list falls
  // back to its save entry.
  bench.editFrame([](FrameSettings& frame) { frame.usmStrength = 21; });
  EXPECT_EQ(getDlgItemText(dialog, presetCombo), "Speichern...");
}

}  // namespace
