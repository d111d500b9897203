/*
 * Drives the text editor with its format bar, and the dialog for picture texts, by keys and
 * commands as a user would, then compares the resulting text or settings. The editor tests share a
 * fixture that opens with a centred "ab" and the caret behind it. Steps inside a modal dialog are
 * handed to `whenDialogOpens` beforehand, because the call that opens the dialog returns only when
 * it has closed.
 */
#include <QClipboard>
#include <QColorDialog>
#include <QComboBox>
#include <QFontDialog>
#include <QMimeData>

#include "platform/files/test_files.h"
#include "print/text/text_settings.h"
#include "print/ui/text/format_bar.h"
#include "print/ui/text/text_properties_dialog.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

class TextEditorTest : public testing::Test {
 protected:
  TextEditorTest() {
    // The line length comes first, since `place` divides the width of the box by it to get the
    // scale.
    editor_.setLineLength(100);
    editor_.place({10, 10, 400, 100});
    bar_.attach(editor_, TextPlacement::below);
    page_.show();
    editor_.setFocus();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&page_));
  }
  // Looks at the first paragraph only, and needs one to exist.
  std::vector<TextRun> runs() const { return editor_.text().front().runs; }
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&editor_, key, modifiers); }

  // Must be declared before `editor_`, its child: the editor is then destroyed first and leaves
  // the page, which would otherwise delete it.
  QWidget page_;
  TextEditor editor_{&page_, richTextOfPlain("ab", {}, TextAlignment::center)};
  CblTextFormatBar bar_;
};

TEST_F(TextEditorTest, TypesInTheChosenFormatAndUndoes) {
  // Without a selection, bold counts only for what is typed next, while the alignment below takes
  // the whole paragraph.
  bar_.sendCommand(CblTextFormatBar::bold);
  QTest::keyClicks(&editor_, "c\td");
  bar_.sendCommand(CblTextFormatBar::right);
  EXPECT_EQ(editor_.text(), (RichText{{TextAlignment::right, {{"ab", {}}, {"c\td", {.bold = true}}}}}));
  press(Qt::Key_Home);
  EXPECT_FALSE(isItemChecked(bar_, CblTextFormatBar::bold));
  EXPECT_TRUE(isItemChecked(bar_, CblTextFormatBar::right));

  press(Qt::Key_A, Qt::ControlModifier);
  press(Qt::Key_Delete);
  QTest::keyClicks(&editor_, "e");
  // Emptying the text must not lose its font size.
  EXPECT_EQ(runs().at(0).font.points, 8);
  // An undo with nothing left does nothing, so the count only has to be high enough. It ends at
  // the opening text, not at an empty one.
  for (int step = 0; step < 9; ++step) press(Qt::Key_Z, Qt::ControlModifier);
  EXPECT_EQ(editor_.text(), richTextOfPlain("ab", {}, TextAlignment::center));
}

// The empty paragraph in the middle keeps a run without characters, which carries the bold on to
// the next line.
TEST_F(TextEditorTest, FormatsGoOnBehindAnEmptyLine) {
  bar_.sendCommand(CblTextFormatBar::bold);
  for (int line = 0; line < 2; ++line) press(Qt::Key_Return);
  QTest::keyClicks(&editor_, "c");
  const TextFont bold{.bold = true};
  EXPECT_EQ(editor_.text(), (RichText{{TextAlignment::center, {{"ab", {}}}},
                                      {TextAlignment::center, {{"", bold}}},
                                      {TextAlignment::center, {{"c", bold}}}}));
}

TEST_F(TextEditorTest, PastesPlainTextAsFarAsItFits) {
  // The clipboard takes ownership of the data.
  auto* data = new QMimeData;
  data->setHtml("<b>bold</b><img src='/etc/passwd'>");
  data->setText(QString(9000, 'x'));
  QApplication::clipboard()->setMimeData(data);
  // The caret now stands between "a" and "b". The surplus is cut from before the caret, so "b"
  // survives, and the "y" typed into the full text is cut again at once.
  press(Qt::Key_Left);
  press(Qt::Key_V, Qt::ControlModifier);
  QTest::keyClicks(&editor_, "y");
  EXPECT_EQ(runs(), std::vector<TextRun>({{"a" + std::string(mostTextCharacters - 2, 'x') + "b", {}}}));
}

TEST_F(TextEditorTest, NothingIsPastedFromAnEmptyClipboard) {
  // Data without formats is what makes the editor swallow the key.
  QApplication::clipboard()->setMimeData(new QMimeData);
  press(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(runs(), std::vector<TextRun>({{"ab", {}}}));
}

TEST_F(TextEditorTest, ChoosersShowAtOnceAndCancelTakesItBack) {
  press(Qt::Key_Left, Qt::ShiftModifier);
  whenDialogOpens<QColorDialog>([&](QColorDialog& dialog) {
    dialog.setCurrentColor(Qt::blue);
    // A second try before the cancel shows that all tries are taken back, not just the last.
    dialog.setCurrentColor(Qt::red);
    EXPECT_EQ(runs().at(1).font.color, (PageColor{255, 0, 0}));
    dialog.reject();
  });
  bar_.sendCommand(CblTextFormatBar::color);
  EXPECT_EQ(runs(), std::vector<TextRun>({{"ab", {}}}));

  whenDialogOpens<QFontDialog>([&](QFontDialog& dialog) {
    QFont font = dialog.currentFont();
    font.setPointSize(24);
    dialog.setCurrentFont(font);
    dialog.accept();
  });
  bar_.sendCommand(CblTextFormatBar::font);
  // Only the size differs from the former font, so nothing else is changed.
  EXPECT_EQ(runs(), std::vector<TextRun>({{"a", {}}, {"b", {.points = 24}}}));

  // Without a selection they mean the whole text.
  press(Qt::Key_Home);
  whenDialogOpens<QColorDialog>([&](QColorDialog& dialog) {
    dialog.setCurrentColor(Qt::red);
    dialog.accept();
  });
  bar_.sendCommand(CblTextFormatBar::color);
  QTest::keyClicks(&editor_, "c");
  const PageColor red{255, 0, 0};
  // The "b" keeps its 24 points, since only the colour was changed. The typed "c" is red too and
  // joins the run of "a".
  EXPECT_EQ(runs(), std::vector<TextRun>({{"ca", {.color = red}}, {"b", {.points = 24, .color = red}}}));
}

using TextPropertiesTest = FolderTest;

TEST_F(TextPropertiesTest, ShowsEachChangeAndTakesPresets) {
  // These repeat the numbers of the dialog's private `Item` and must change with them.
  enum Item { ok = 1447, text = 1448, above = 1451, reset = 1453, turn = 1462, scope = 1470, presets = 1472 };
  TaggedRecordFile store;
  ASSERT_EQ(store.open(at("store")), StoreStatus::open);
  const PageText saved{"saved", {.bold = true, .color = {255, 0, 0}}, TextPlacement::left};
  ASSERT_TRUE(savePreset(store, textPresetType, "Mine", textPresetOf(saved)));
  const ImageTextSettings opened{{"old"}, TextScope::selected};
  ImageTextSettings shown;
  whenDialogOpens([&](CblDialog& dialog) {
    typeText(dialog, text, "new");
    click(dialog, above);
    // Five quarter turns come round to one.
    for (int turns = 0; turns < 5; ++turns) click(dialog, turn);
    EXPECT_EQ(shown.text, (PageText{.text = "new", .placement = TextPlacement::above, .quarterTurns = 1}));
    click(dialog, reset);
    EXPECT_EQ(shown, opened);
    comboSelectText(dialog, presets, "Mine");
    dialog.sendCommand(presets);
    EXPECT_EQ(getDlgItemText(dialog, presets), "Mine");
    // One step down goes from `selected` to `page`.
    QTest::keyClick(dialog.findItem(scope), Qt::Key_Down);
    QTest::keyClick(dialog.findItem(text), Qt::Key_Enter);
  });
  const auto result =
      runTextPropertiesDialog(nullptr, store, opened, {}, [&](const auto& now) { shown = now; });
  // The text comes from the preset and the scope from the list, as a preset leaves the scope
  // alone.
  EXPECT_EQ(result, (ImageTextSettings{saved, TextScope::page}));
  EXPECT_EQ(describeTextFont(saved.font), "Arial; 8; Fett; RGB(255/0/0)");
}

}  // namespace
