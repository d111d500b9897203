/*
 * Drives dialogs and number fields with simulated mouse and keys and checks what they report, show
 * and focus. Most tests describe the content as a tree of nodes and give it to a recording dialog,
 * which notes commands, starts and ends of changes, and input meant for other windows. Modal tests
 * set up the answer with `whenDialogOpens` first, because `runModal` doesn't return until the
 * dialog ends. Where layout or posted commands matter, events have to be processed before the
 * check. The last tests cover number fields on their own and the entries of combo boxes.
 */
#include "widgets/dialog.h"

#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QListWidget>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScreen>
#include <QTabBar>
#include <QTabWidget>
#include <memory>
#include <thread>

#include "widgets/controls/frames.h"
#include "widgets/controls/number_field.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "widgets/wayland.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Writes down what arrives.
class Recorder : public CblDialog {
 public:
  // Shows itself at once, so that a test can click and type right after making it. A test that
  // wants to run it modally hides it first, otherwise `whenDialogOpens` would count it among the
  // windows open before.
  explicit Recorder(const Node& content, QWidget* owner = nullptr) : CblDialog(owner, "Test", content) {
    show();
  }

  // Ids in the order of arrival, with repeats: the tests compare number and order, not just
  // whether something came.
  std::vector<int> commands, starts, settled;
  std::vector<QEvent::Type> outside;

 private:
  // Passes the command on after noting it, so that buttons such as OK still do their work.
  void onCommand(int id) override {
    commands.push_back(id);
    CblDialog::onCommand(id);
  }
  void onChangeStart(int id) override { starts.push_back(id); }
  void onChangeSettled(int id) override { settled.push_back(id); }
  bool onOutsideInput(QWidget&, QEvent& input) override {
    outside.push_back(input.type());
    return true;
  }
};

// The ids 10 to 19 are shared by the two tests below. Number 18 has no range of its own: it stands
// in the row of slider 17 and follows it.
Node everyKindOfValue() {
  return column({check(10, "A"), radio(11, "B"), combo(12, {"Eins", "Zwei"}), editableCombo(13, {"Eins"}),
                 edit(14), multilineEdit(15), list(16, {"Eins", "Zwei"}),
                 row({slider(17, 0, 100), number(18)}), number(19, 0, 9)});
}

// Writes through Qt's own setters, the hardest case, since these emit the same change signals as a
// user's action. Events are processed before the check, so that a command which was merely posted
// would show up too. Number 18 is never written, yet says 40 because slider 17 does.
TEST(Dialog, WhatCodeWritesIsNoCommand) {
  Recorder dialog(everyKindOfValue());
  item<QAbstractButton>(dialog, 10)->setChecked(true);
  item<QAbstractButton>(dialog, 11)->setChecked(true);
  item<QComboBox>(dialog, 12)->setCurrentIndex(1);
  item<QComboBox>(dialog, 13)->setEditText("Zwei");
  item<QLineEdit>(dialog, 14)->setText("Text");
  item<QPlainTextEdit>(dialog, 15)->setPlainText("Text");
  item<QListWidget>(dialog, 16)->setCurrentRow(1);
  item<QAbstractSlider>(dialog, 17)->setValue(40);
  item<CblNumberField>(dialog, 19)->setValue(4);
  QApplication::processEvents();
  EXPECT_THAT(dialog.commands, IsEmpty());
  EXPECT_EQ(getDlgItemInt(dialog, 18), 40);
}

// One action for each item gives one command. `typeText` first selects everything with Ctrl+A,
// which must not count, and then sends a single character. Number 18 is missing from the result:
// moving the slider reports 17 alone.
TEST(Dialog, WhatTheUserDoesIsACommand) {
  Recorder dialog(everyKindOfValue());
  click(dialog, 10);
  QTest::keyClick(item<QWidget>(dialog, 12), Qt::Key_Down);
  typeText(dialog, 13, "a");
  typeText(dialog, 14, "b");
  typeText(dialog, 15, "c");
  QTest::keyClick(item<QWidget>(dialog, 16), Qt::Key_Down);
  // Lets anything that the list has posted arrive before the slider gets its key, as the expected
  // order has 16 before 17.
  QApplication::processEvents();
  QTest::keyClick(item<QWidget>(dialog, 17), Qt::Key_Right);
  typeText(dialog, 19, "7");
  EXPECT_THAT(dialog.commands, ElementsAre(10, 12, 13, 14, 15, 16, 17, 19));
}

// For each field the first command comes from the "x" that replaces "Sommer", the second from
// Ctrl+Z, which brings it back. The text ends as it began, so comparing it with the old one would
// miss both. No undo command of the dialog appears: the field handles the key itself.
TEST(Dialog, TypingThatIsTakenBackIsACommandToo) {
  Recorder dialog(column({edit(14, "Sommer"), multilineEdit(15, "Sommer")}));
  for (const int id : {14, 15}) {
    typeText(dialog, id, "x");
    QTest::keyClick(item<QWidget>(dialog, id), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(getDlgItemText(dialog, id), "Sommer");
  }
  EXPECT_THAT(dialog.commands, ElementsAre(14, 14, 15, 15));
}

// The tab and the line break inside become spaces, and the break at the end, which copied table
// cells often carry, vanishes instead of leaving a space.
TEST(Dialog, AFieldOfOneLineTakesNoLineBreaksFromTables) {
  Recorder dialog(column({edit(14, "Anna ")}));
  item<QLineEdit>(dialog, 14)->insert("heiratet\tJörg\nin Rom\r\n");
  EXPECT_EQ(getDlgItemText(dialog, 14), "Anna heiratet Jörg in Rom");
}

TEST(Dialog, NothingIsPastedFromAnEmptyClipboard) {
  Recorder dialog(column({multilineEdit(15, "Sommer")}));
  // An object without any format, which is not the same as an empty text. The clipboard takes
  // ownership of it.
  QGuiApplication::clipboard()->setMimeData(new QMimeData);
  QTest::keyClick(item<QWidget>(dialog, 15), Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(getDlgItemText(dialog, 15), "Sommer");
}

// The first half turns pages by code and adds a tab, and nothing may arrive. Then the user goes
// back to page A by mouse (10), on to B by Ctrl+Tab from the field inside (10), and from D to C
// with the arrow key (11).
TEST(Dialog, OnlyTheUsersTurnOfATabIsACommand) {
  Recorder dialog(column({tabs(10, {page("A", {edit(14)}), page("B", {edit(15)})}), tabBar(11, {"C", "D"})}));
  auto* pages = item<QTabWidget>(dialog, 10);
  auto* bar = item<QTabBar>(dialog, 11);
  pages->setCurrentIndex(1);
  bar->setCurrentIndex(1);
  bar->addTab("E");
  EXPECT_THAT(dialog.commands, IsEmpty());
  QTest::mouseClick(pages->tabBar(), Qt::LeftButton, {}, pages->tabBar()->tabRect(0).center());
  QTest::keyClick(item<QWidget>(dialog, 14), Qt::Key_Tab, Qt::ControlModifier);
  QTest::keyClick(bar, Qt::Key_Left);
  EXPECT_THAT(dialog.commands, ElementsAre(10, 10, 11));
}

// A menu entry sends 10651, and the two shortcuts pressed on the button send 1060 and 40003.
// Ctrl+A belongs to the text field and sends nothing.
TEST(Dialog, KeysMenusAndPostsSendTheSameCommands) {
  Recorder dialog(column({edit(14), button(20, "Los")}));
  QMenu menu;
  addCommand(menu, dialog, 10651, "Eintrag")->trigger();
  QTest::keyClick(item<QWidget>(dialog, 20), Qt::Key_1, Qt::ControlModifier | Qt::AltModifier);
  QTest::keyClick(item<QWidget>(dialog, 20), Qt::Key_Plus, Qt::AltModifier | Qt::ShiftModifier);
  QTest::keyClick(item<QWidget>(dialog, 14), Qt::Key_A, Qt::ControlModifier);  // selects the text
  // The thread has ended before the check, yet its command isn't there: it waits until this thread
  // processes its events. So another thread may post, but the handler runs here.
  std::thread([&] { dialog.postCommand(0xFFFE); }).join();
  EXPECT_THAT(dialog.commands, ElementsAre(10651, 1060, 40003));
  QApplication::processEvents();
  EXPECT_EQ(dialog.commands.back(), 0xFFFE);
}

// Two drags of three steps go through 1, 2, 3 and 11, 12, 13. Each step is a command, but each
// drag has one start and one end. With the three letters that makes 6 + 3 = 9 commands.
TEST(Dialog, OneDragIsOneChange) {
  Recorder dialog(column({slider(17, 0, 100), edit(14)}));
  auto* slider = item<QAbstractSlider>(dialog, 17);
  for (int drag = 0; drag < 2; ++drag) {
    slider->setSliderDown(true);
    for (int step = 1; step < 4; ++step) slider->setSliderPosition(drag * 10 + step);
    slider->setSliderDown(false);
  }
  typeText(dialog, 14, "abc");
  EXPECT_THAT(dialog.starts, ElementsAre(17, 17, 14));
  EXPECT_THAT(dialog.settled, ElementsAre(17, 17));
  EXPECT_EQ(dialog.commands.size(), 9U);
  // Typing has no release that ends it, so its change settles some time after the last key,
  // whereas a drag settles as soon as the slider is let go.
  EXPECT_TRUE(QTest::qWaitFor([&] { return dialog.settled.size() == 3; }));
}

// The focus is in the text field, not on a button. Return gives the id of the default button, 1,
// though it stands second in its row. Escape gives 0, not the 2 of the button beside it.
TEST(Dialog, EnterPressesTheDefaultButtonAndEscapeCancels) {
  Node content = column({edit(14), row({button(2, "Abbrechen"), defaultButton(1, "OK")})});
  for (auto [key, result] : {std::pair(Qt::Key_Return, 1), std::pair(Qt::Key_Escape, 0)}) {
    whenDialogOpens([key = key](CblDialog& dialog) { QTest::keyClick(item<QWidget>(dialog, 14), key); });
    EXPECT_EQ(CblDialog(nullptr, "Test", content).runModal(), result);
  }
}

// Undo must follow strokes, not key events. The press at 1000 counts; the repeat at 1660 doesn't.
// The release and press at 1700 share one time and so are the same held key, although nothing
// marks them as a repeat. After the release at 1720, the press at 1800 is a new stroke and makes
// the second command.
TEST(Dialog, AHeldKeyUndoesOneStep) {
  Recorder dialog(check(10, "A"));
  const auto send = [&](QEvent::Type type, quint64 time, bool isRepeated = false) {
    QKeyEvent event(type, Qt::Key_Z, Qt::ControlModifier, {}, isRepeated);
    event.setTimestamp(time);
    // Makes the event look as if it came from the window system. It then goes through `notify`,
    // because `sendEvent` would clear this mark again.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(dialog.findItem(10), &event);
  };
  send(QEvent::KeyPress, 1000);
  send(QEvent::KeyPress, 1660, true);
  // What X11 reports where Qt doesn't notice.
  send(QEvent::KeyRelease, 1700);
  send(QEvent::KeyPress, 1700);
  EXPECT_THAT(dialog.commands, ElementsAre(undoCommand));
  send(QEvent::KeyRelease, 1720);
  send(QEvent::KeyPress, 1800);
  EXPECT_EQ(dialog.commands.size(), 2U);
}

// While the mouse holds the slider, Escape may not close the dialog; after the release the same
// key does.
TEST(Dialog, EscapeInADragLeavesTheDialogOpen) {
  Recorder dialog(slider(17, 0, 100));
  auto* held = item<QWidget>(dialog, 17);
  // The mouse events go to the window, as real ones do, so the place has to be in the dialog's
  // coordinates.
  const QPoint place = held->mapTo(&dialog, held->rect().center());
  QTest::mousePress(dialog.windowHandle(), Qt::LeftButton, {}, place);
  QTest::keyClick(held, Qt::Key_Escape);
  EXPECT_TRUE(dialog.isVisible());
  QTest::mouseRelease(dialog.windowHandle(), Qt::LeftButton, {}, place);
  QTest::keyClick(held, Qt::Key_Escape);
  EXPECT_FALSE(dialog.isVisible());
}

/// Nobody sees where the focus is while the mouse is used.
TEST(Dialog, AClickLeavesEnterToOk) {
  // Tab always leads from the field to button 20 first. With the key alone, Enter presses that
  // button. After a click on it, Enter means OK, even when the clicked button has been disabled
  // and so has lost the focus.
  enum Way { byKey, byClick, fromDisabledButton };
  for (const Way way : {byKey, byClick, fromDisabledButton}) {
    Recorder dialog(column({edit(14), row({button(20, "Rückschritt"), button(cancelCommand, "Abbrechen"),
                                           defaultButton(okCommand, "OK")})}));
    // Focus moves as the test expects only in an active window, and that takes the window system a
    // moment.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    item<QWidget>(dialog, 14)->setFocus();
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    if (way != byKey) click(dialog, 20);
    if (way == fromDisabledButton) enableDlgItem(dialog, 20, false);
    // Forgets the command of the click itself, so that what remains comes from Enter.
    dialog.commands.clear();
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    EXPECT_THAT(dialog.commands, ElementsAre(way == byKey ? 20 : int(okCommand))) << way;
  }
}

// The box imitates a style in which a check box clicks itself on a key. The mouse checks it; if
// Return reached it, it would be unchecked again. That it stays checked and OK comes last shows
// that the dialog took the key first.
TEST(Dialog, NoButtonTakesEnterForItselfAsOnGnome) {
  struct GnomeBox : QCheckBox {
    void keyPressEvent(QKeyEvent*) override { click(); }
  };
  Recorder dialog(column({control<GnomeBox>(20), defaultButton(okCommand, "OK")}));
  auto* box = item<GnomeBox>(dialog, 20);
  QTest::mouseClick(box, Qt::LeftButton, {}, {8, box->height() / 2});
  QTest::keyClick(box, Qt::Key_Return);
  EXPECT_TRUE(box->isChecked());
  EXPECT_EQ(dialog.commands.back(), okCommand);
}

// The window with the list has no default button, but it owns one that has. Enter must find
// nothing rather than go on into the owned window.
TEST(Dialog, EnterNeverPressesTheButtonOfAWindowBeside) {
  Recorder window(list(16, {"Eins"}));
  Recorder beside(defaultButton(20, "Starten"), &window);
  QTest::keyClick(item<QWidget>(window, 16), Qt::Key_Return);
  EXPECT_THAT(beside.commands, IsEmpty());
}

TEST(Dialog, OtherWindowsWaitForAModalDialog) {
  Recorder below(button(20, "Los"));
  Recorder modal(column({button(21, "Weiter"), defaultButton(1, "OK")}));
  // Hidden again so that `runModal` opens it anew and `whenDialogOpens` notices it.
  modal.hide();
  whenDialogOpens([&](CblDialog&) {
    click(below, 20);
    // Set up before the inner dialog runs, and used while the outer handler is still waiting in
    // `runModal`. Inside it, both windows below are blocked, so neither click gives a command.
    whenDialogOpens([&](CblDialog& inner) {
      click(below, 20);
      click(modal, 21);
      click(inner, 1);
    });
    CblDialog(&modal, "Darüber", defaultButton(1, "OK")).runModal();
    click(below, 20);
    click(modal, 21);
    click(modal, 1);
  });
  EXPECT_EQ(modal.runModal(), 1);
  EXPECT_THAT(below.commands, IsEmpty());
  EXPECT_THAT(modal.commands, ElementsAre(21, 1));
  // The two presses are the clicks on `below` before and after the inner dialog. The one made
  // while the inner dialog was open isn't reported to `modal`.
  EXPECT_THAT(modal.outside, testing::Contains(QEvent::MouseButtonPress).Times(2));
  click(below, 20);
  EXPECT_THAT(below.commands, ElementsAre(20));
}

// A modal dialog of plain Qt is already open, and ours must get the keys above it. Afterwards the
// system's dialog is the modal one again.
TEST(Dialog, CanBeAnsweredWhenItOpensOverADialogOfTheSystem) {
  QDialog system;
  system.setModal(true);
  system.show();
  whenDialogOpens([](CblDialog& dialog) {
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Return);
    // Ends the dialog with 0 if Return didn't, so that the test fails instead of waiting forever.
    if (dialog.isVisible()) dialog.endDialog(0);
  });
  EXPECT_EQ(CblDialog(nullptr, "Fehler", defaultButton(1, "OK")).runModal(), 1);
  EXPECT_EQ(QApplication::activeModalWidget(), &system);
}

// The key is sent to the owner on purpose. It has to press OK in the dialog above and leave the
// owner's own default button alone.
TEST(Dialog, GetsTheKeysOfTheWindowThatWaitsForIt) {
  Recorder below(defaultButton(20, "Unten"));
  whenDialogOpens([&](CblDialog& dialog) {
    QTest::keyClick(&below, Qt::Key_Return);
    if (dialog.isVisible()) dialog.endDialog(0);
  });
  EXPECT_EQ(CblDialog(&below, "Darüber", defaultButton(okCommand, "OK")).runModal(), okCommand);
  EXPECT_THAT(below.commands, IsEmpty());
}

TEST(Dialog, DestroyedFromOutsideItEnds) {
  auto dialog = std::make_unique<CblDialog>(nullptr, "Test", label("Text"));
  // Runs as soon as `runModal` processes events, so the dialog is deleted while its own method is
  // still waiting. After the wait that method may not touch a member, and it returns 0.
  QTimer::singleShot(0, [&] { dialog.reset(); });
  EXPECT_EQ(dialog->runModal(), 0);
}

// Button 20 is hidden by itself, then its whole row with label and field. The height must shrink
// by more than a check box. When the row returns, the height is the old one, as label and field
// need the row anyway, but the button stays hidden.
TEST(Dialog, ClosesUpWhenRowsAreHidden) {
  Recorder dialog(
      column({row({label("Name:"), edit(14), button(20, "Mehr")}), check(10, "A"), check(11, "B")}));
  QApplication::processEvents();
  int height = dialog.height();
  showDlgItem(dialog, 20, false);
  showRow(dialog, 14, false);
  QApplication::processEvents();
  EXPECT_LT(dialog.height(), height - item<QWidget>(dialog, 10)->height());
  showRow(dialog, 14, true);
  QApplication::processEvents();
  EXPECT_EQ(dialog.height(), height);
  EXPECT_FALSE(item<QWidget>(dialog, 20)->isVisible());
}

// An ampersand is no shortcut mark and angle brackets are no markup, and a text reads back as it
// was written.
TEST(Dialog, ShowsTextsAsTheyStand) {
  Recorder dialog(column({button(10, "A & B"), group(11, "A & B", {label(12, "<b>A</b>"), label(13, "A")})}));
  for (int id : {10, 11, 12}) {
    setDlgItemText(dialog, id, "<i>A & B</i>");
    EXPECT_EQ(getDlgItemText(dialog, id), "<i>A & B</i>");
  }
  EXPECT_EQ(item<QAbstractButton>(dialog, 10)->shortcut(), QKeySequence());
  // Label 12 has to be wide enough for all 12 characters of "<i>A & B</i>", the tags included.
  // Shown as markup it would have just the five of "A & B".
  EXPECT_GT(item<QWidget>(dialog, 12)->sizeHint().width(), 5 * item<QWidget>(dialog, 13)->sizeHint().width());
}

// Fields in separate rows begin at the same place, though what stands before them differs in
// width. In the table, "Rot" begins above number 22, and "Grün" lies beyond the end of that wide
// field, so the column takes the width of its widest cell.
TEST(Dialog, ValuesLineUp) {
  Recorder dialog(
      column({row({label("Breite:"), number(10, 0, 99)}), row({radio(11, "Höhe"), number(12, 0, 9999999)}),
              table({row({space(), label(20, "Rot"), label(21, "Grün")}),
                     row({label("Cyan:"), number(22, 0, 9999999), number(23, 0, 9)})})}));
  QApplication::processEvents();
  auto left = [&](int id) { return item<QWidget>(dialog, id)->x(); };
  EXPECT_EQ(left(10), left(12));
  EXPECT_EQ(left(20), left(22));
  EXPECT_GT(left(21), left(22) + item<QWidget>(dialog, 22)->width());
}

// Fifty rows, 10 to 59, are in a closed section and appear when it opens. The dialog must stay
// lower than the screen with the OK button fully visible, so the panel has to scroll. The button's
// id lies outside the range of the rows.
TEST(Dialog, ScrollsWhenTheScreenIsTooSmall) {
  constexpr int okButton = 100;
  Nodes rows;
  for (int id = 10; id < 60; ++id) rows.push_back(row({label("Wert:"), number(id, 0, 99)}));
  Recorder dialog(
      column({panel(1, {section(2, "Alle", rows, false)}), row({space(), defaultButton(okButton, "OK")})}));
  QApplication::processEvents();
  item<CblSection>(dialog, 2)->setOpen(true);
  QApplication::processEvents();
  EXPECT_LT(dialog.height(), dialog.screen()->availableSize().height());
  const auto* ok = item<QWidget>(dialog, okButton);
  EXPECT_EQ(ok->visibleRegion().boundingRect(), ok->rect());
  // Going back from OK leads to the last row, which has to scroll into view. Two Tabs forward then
  // pass OK and wrap round to the first row.
  QTest::keyClick(dialog.findItem(okButton), Qt::Key_Tab, Qt::ShiftModifier);
  EXPECT_EQ(dialog.focusWidget(), dialog.findItem(59));
  EXPECT_FALSE(item<QWidget>(dialog, 59)->visibleRegion().isEmpty());
  EXPECT_TRUE(dialog.windowHandle()->isVisible()) << "a window without height would be hidden";
  for (const int id : {okButton, 10}) {
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(dialog.focusWidget(), dialog.findItem(id));
  }

  item<CblSection>(dialog, 2)->setOpen(false);
  EXPECT_TRUE(QTest::qWaitFor([&] { return dialog.height() < 150; })) << "it closes up again";
}

// Field 15 is reached by one Tab from 14 exactly when the section is open; its title is then no
// stop on the way.
TEST(Dialog, TabStopsOnlyAtTheTitleOfAClosedSection) {
  for (const bool isOpen : {false, true}) {
    Recorder dialog(column({edit(14), section(9, "Weitere", {edit(15)}, isOpen)}));
    dialog.findItem(14)->setFocus();
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(dialog.focusWidget() == dialog.findItem(15), isOpen);
  }
}

// The column with 1 and 2 is finished before the group beside it, so the order follows the nested
// content and not lines across the window. From 5 it reaches 6, where it began.
TEST(Dialog, TabFollowsTheOrderOfReading) {
  Recorder dialog(column(
      {row({column({edit(1), edit(2)}), group("Gruppe", {row({label("A:"), slider(3, 0, 9), number(4)})})}),
       row({button(5, "Abbrechen"), defaultButton(6, "OK")})}));
  // A dialog begins at OK, and the first Tab leads to what can be set. A slider's number stands for both.
  for (const int id : {6, 1, 2, 4, 5, 6}) {
    EXPECT_EQ(dialog.focusWidget(), dialog.findItem(id)) << id;
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
  }
}

// The first stroke closes the list and nothing else; the second reaches the dialog and closes it,
// with Escape as well as with Return through the OK button.
TEST(Dialog, TheKeyThatClosesAListLeavesTheDialogOpen) {
  for (Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) {
    Recorder dialog(column({combo(12, {"Eins", "Zwei"}), defaultButton(okCommand, "OK")}));
    keepClosingKeysInPopups(dialog);
    item<QComboBox>(dialog, 12)->showPopup();
    // Under Wayland the keys come to the dialog's window, not to that of the list.
    QTest::keyClick(dialog.windowHandle(), key);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_TRUE(dialog.isVisible());
    QTest::qSleep(2);  // strokes are told apart by their milliseconds
    QTest::keyClick(dialog.windowHandle(), key);
    EXPECT_FALSE(dialog.isVisible());
  }
}

// A click just beside the centre sends the button's own command 10 and opens nothing. A click 4
// pixels from the lower right corner opens the menu, which the handler counts and closes.
TEST(Dialog, OnlyTheCornerOfASmallSplitButtonOpensItsMenu) {
  Recorder dialog(row({splitButton(10, {{1, "Plus", "zoom-in"}, {2, "Minus", "zoom-out"}}).small()}));
  auto* button = item<QWidget>(dialog, 10);
  int menus = 0;
  whenDialogOpens<QMenu>([&](QMenu& menu) {
    ++menus;
    menu.close();
  });
  QTest::mouseClick(button, Qt::LeftButton, {}, button->rect().center() + QPoint(2, 2));
  // Stops the test on failure: the handler acts on one menu only, so a second one would find
  // nobody to close it.
  ASSERT_THAT(dialog.commands, ElementsAre(10));
  QTest::mouseClick(button, Qt::LeftButton, {}, button->rect().bottomRight() - QPoint(4, 4));
  EXPECT_EQ(menus, 1);
}

// Both dialogs have a button 1. The inner one reports its click to itself, and the outer never
// hears of it. A shortcut pressed inside goes the other way: the outer dialog gets the command.
TEST(Dialog, APageHasIdsOfItsOwn) {
  class Page : public Recorder {
   public:
    Page() : Recorder(button(1, "Suchen")) {}
  };
  Recorder dialog(column({control<Page>(30), defaultButton(1, "OK")}));
  auto* page = item<Page>(dialog, 30);
  click(*page, 1);
  QTest::keyClick(item<QWidget>(*page, 1), Qt::Key_Z, Qt::ControlModifier);
  EXPECT_THAT(page->commands, ElementsAre(1));
  EXPECT_THAT(dialog.commands, ElementsAre(40001));
}

// The value is right at once, while the text is left alone for two seconds. "300" counts as 20 and
// "-4" as 0, the ends of the range; "1e1" counts as the 1 before the letter; an empty field keeps
// the 5 from before. "2,5" and "+7" are valid spellings and stay as typed.
TEST(NumberField, CorrectsAWrongEntryAfterTwoSeconds) {
  struct Case {
    const char* typed;
    double value;
    const char* shownLater;
    CblNumberField field{0, 20, 1};
  };
  Case cases[] = {{"2,5", 2.5, "2,5"}, {"300", 20, "20.0"}, {"-4", 0, "0.0"},
                  {"1e1", 1, "1.0"},   {"", 5, "5.0"},      {"+7", 7, "+7"}};
  for (Case& entry : cases) {
    entry.field.setValue(5);
    entry.field.selectAll();
    QTest::keyClick(&entry.field, Qt::Key_Delete);
    QTest::keyClicks(&entry.field, entry.typed);
    // Writing back the same value must not replace the text that is being typed.
    entry.field.setValue(entry.field.value());  // as a dialog does that refreshes all its fields
    EXPECT_EQ(entry.field.value(), entry.value) << entry.typed;
  }
  // After 1500 ms nothing has changed yet; 700 ms later the two seconds are over.
  QTest::qWait(1500);
  for (const Case& entry : cases) EXPECT_EQ(entry.field.text(), entry.typed);
  QTest::qWait(700);
  for (const Case& entry : cases) {
    EXPECT_EQ(entry.field.text(), entry.shownLater);
    // A corrected text is selected, so that typing replaces it; one that was right gets no
    // selection.
    EXPECT_EQ(entry.field.hasSelectedText(), QString(entry.typed) != entry.shownLater) << entry.typed;
  }
}

TEST(NumberField, ADoubleClickAndEnterSelectTheWholeNumber) {
  CblNumberField field(0, 100, 1);
  field.setValue(32.1);
  field.show();
  const QPoint place = field.rect().center(), next = place - QPoint(1, 0);
  QTest::mouseDClick(&field, Qt::LeftButton, {}, place);
  // The mouse moves by one pixel with the button still held, as a hand does in a double click. In
  // a plain line edit this could change the selection; here "15" must still replace all of "32.1".
  // Return then selects the whole again, so "7" replaces "15".
  QMouseEvent move(QEvent::MouseMove, next, field.mapToGlobal(next), Qt::NoButton, Qt::LeftButton, {});
  QApplication::sendEvent(&field, &move);
  QTest::keyClicks(&field, "15");
  EXPECT_EQ(field.text(), "15");
  QTest::keyClick(&field, Qt::Key_Return);
  QTest::keyClicks(&field, "7");
  EXPECT_EQ(field.text(), "7");
}

// At 0 the field is empty, and emptying it means 0. Without `hideZero` an empty field would keep
// its last value, here 7.
TEST(NumberField, CanHideZero) {
  CblNumberField field(-50, 50);
  field.hideZero();
  EXPECT_EQ(field.text(), "");
  field.setValue(7);
  field.selectAll();
  QTest::keyClick(&field, Qt::Key_Delete);
  EXPECT_EQ(field.value(), 0);
}

// Position 20 shows as 100. Typing 204 moves the slider to 40, as 204 / 5 = 40.8 is cut, but the
// number isn't rewritten to the 200 of that position. The three commands are the three digits; the
// slider that follows sends none of its own.
TEST(NumberField, FollowsASliderOnItsOwnScale) {
  NumberScale scale{.minimum = 0,
                    .maximum = 500,
                    .numberFromSlider = [](int position) { return position * 5; },
                    .sliderFromNumber = [](double value) { return static_cast<int>(value / 5); }};
  Recorder dialog(row({slider(17, 0, 100), number(18, scale)}));
  setSliderPos(dialog, 17, 20);
  EXPECT_EQ(getDlgItemInt(dialog, 18), 100);
  typeText(dialog, 18, "204");
  EXPECT_EQ(getSliderPos(dialog, 17), 40);
  EXPECT_EQ(getDlgItemInt(dialog, 18), 204);
  EXPECT_THAT(dialog.commands, ElementsAre(18, 18, 18));
}

// The entries end up as "Eins", "Zwei", "zwei", so finding the last one at 3 shows that case
// matters. Looking for "Drei" fails and selecting 0 does nothing, so the selection stays at 1
// through both.
TEST(DialogItems, ComboEntriesCountFromOne) {
  Recorder dialog(combo(12));
  EXPECT_EQ(comboGetSelection(dialog, 12), 0);
  EXPECT_EQ(comboAddString(dialog, 12, "Zwei", 20), 1);
  comboInsertString(dialog, 12, 1, "Eins", 10);
  comboAddString(dialog, 12, "zwei", 30);
  EXPECT_TRUE(comboSelectText(dialog, 12, "zwei"));
  EXPECT_EQ(comboGetSelection(dialog, 12), 3);
  EXPECT_TRUE(comboSelectByData(dialog, 12, 10));
  EXPECT_EQ(comboGetSelection(dialog, 12), 1);
  EXPECT_FALSE(comboSelectText(dialog, 12, "Drei"));
  comboSetSelection(dialog, 12, 0);
  EXPECT_EQ(comboGetSelection(dialog, 12), 1);
}

}  // namespace
