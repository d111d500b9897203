/*
 * Edits the text of one or several pictures, or a free text, in a modal dialog, and describes a
 * font in one line. The dialog works on its own copy of the settings. Each command but OK and
 * cancel makes the same round: `change` alters the copy, `showSettings` sets the controls from it,
 * and `show_` hands it to the caller. The text field is left out of that round, so that typing
 * doesn't disturb its caret. The caller gets the copy after OK and nothing otherwise.
 */
#include "print/ui/text/text_properties_dialog.h"

#include <QKeyEvent>
#include <QPlainTextEdit>

#include "platform/text.h"
#include "print/text/picture_metadata.h"
#include "print/text/text_settings.h"
#include "print/ui/place_over_panel.h"
#include "print/ui/text/text_choosers.h"
#include "widgets/controls/combo_items.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/windows/hints.h"
#include "workbench/preset_list.h"

namespace {

// It keeps a reference to the store, which must outlive it.
class CblTextPropertiesDialog : public CblDialog {
 public:
  CblTextPropertiesDialog(QWidget* owner, TaggedRecordFile& store, const ImageTextSettings& settings,
                          const TextSubject& subject, std::function<void(const ImageTextSettings&)> show)
      : CblDialog(owner, stringText(Text::pictureTextTitle)),
        store_(store),
        atOpening_(settings),
        settings_(settings),
        subject_(subject),
        show_(std::move(show)) {
    setContent(content());
    registerDialogToolTips(*this, dialogId);
    field().installEventFilter(this);
    offerWhatApplies();
    // `showSettings` looks for the current text among the presets, so they are read first.
    fillPresets();
    showText();
    showSettings();
    // The caller gets the settings once before any change, so its display agrees with the dialog
    // from the start.
    show_(settings_);
    standBeside(subject.onScreen);
  }

  const ImageTextSettings& settings() const { return settings_; }

 private:
  static constexpr int dialogId = 1610;
  // Entries without a number count on from the one above, such as 1447 for `ok` and 1453 for
  // `reset`. A new entry in between would shift those behind it, and the test of this dialog uses
  // some of them as plain numbers.
  enum Item {
    below = 1408,
    rightOfPicture,
    cancel = 1446,
    ok,
    textField,
    insertExif,
    above = 1451,
    leftOfPicture,
    reset,
    insertIptc,
    metadataGroup,
    alignLeft,
    alignCenter = 1458,
    alignRight,
    chooseFont,
    fontDescription,
    turn,
    mirrorVertically,
    mirrorHorizontally,
    chooseColor,
    scopeList = 1470,
    presetList = 1472,
    placeholderMenu,
    selectAll = 40008
  };
  // Positions in the preset list, counted from 1. The separator takes 3, so the first preset
  // stands at 4.
  enum PresetEntry { saveEntry = 1, deleteEntry, firstPreset = 4 };
  // Ties each button to its value in both directions: `showSettings` checks the buttons by it, and
  // `change` finds the value for a click.
  static constexpr std::pair<Item, TextPlacement> placements[] = {{above, TextPlacement::above},
                                                                  {leftOfPicture, TextPlacement::left},
                                                                  {rightOfPicture, TextPlacement::right},
                                                                  {below, TextPlacement::below}};
  static constexpr std::pair<Item, TextAlignment> alignments[] = {{alignLeft, TextAlignment::left},
                                                                  {alignCenter, TextAlignment::center},
                                                                  {alignRight, TextAlignment::right}};

  // The same controls are built for every subject; `offerWhatApplies` then hides or disables some
  // of them.
  static Node content() {
    const auto choice = [](Item id, Text text) { return radio(id, stringText(text)); };
    const auto push = [](Item id, Text text) { return button(id, stringText(text)); };
    // These must keep the order of `TextScope`, because a position in the list is turned into the
    // value and back.
    const std::vector<std::string> scopes{"Kein Bild", "Ausgewähltes Bild", "Alle Bilder auf dieser Seite",
                                          "Alle Bilder auf allen Seiten"};
    return column(
        {row({label(stringText(Text::pictureTextPreset)), combo(presetList)}),
         multilineEdit(textField).atLeast(360, 90).stretched(),
         row({push(insertExif, Text::insertExifData), push(insertIptc, Text::insertIptcData), space()}),
         group(metadataGroup, stringText(Text::metaData),
               {row({label(stringText(Text::metaElements)),
                     push(placeholderMenu, Text::chooseMetaElement).opensMenu()})}),
         group(stringText(Text::pictureTextFont),
               {paragraph(fontDescription), row({push(chooseFont, Text::pictureTextChooseFont),
                                                 push(chooseColor, Text::pictureTextChooseColor), space()})}),
         group(stringText(Text::pictureTextPlacement),
               {row({choice(above, Text::placementTop), choice(below, Text::placementBottom),
                     choice(leftOfPicture, Text::placementLeft), choice(rightOfPicture, Text::placementRight),
                     space(), toolButton(turn, "text-turn-0"),
                     toolButton(mirrorVertically, "mirror-top-bottom"),
                     toolButton(mirrorHorizontally, "mirror-left-right")})}),
         group(stringText(Text::pictureTextAlignment),
               {row({choice(alignLeft, Text::alignmentLeft), choice(alignCenter, Text::alignmentCenter),
                     choice(alignRight, Text::alignmentRight), space()})}),
         row({label(stringText(Text::pictureTextApplyTo)), combo(scopeList, scopes)}),
         row({push(reset, Text::pictureTextReset), space(), push(cancel, Text::pictureTextCancel),
              defaultButton(ok, stringText(Text::pictureTextOk))})});
  }

  QPlainTextEdit& field() const { return *item<QPlainTextEdit>(*this, textField); }

  // A set scope means several pictures: the buttons for one picture's data give way to the
  // placeholders and the scope list. A free text can't be turned here, and its placement is
  // disabled.
  void offerWhatApplies() {
    const bool isForSeveral = settings_.scope.has_value();
    showRow(*this, insertExif, !isForSeveral);
    showRow(*this, scopeList, isForSeveral);
    showDlgItem(*this, metadataGroup, isForSeveral);
    for (const Item id : {mirrorVertically, mirrorHorizontally}) showDlgItem(*this, id, !subject_.exists);
    showDlgItem(*this, turn, !subject_.isFreeText);
    for (const Item id : {placeholderMenu, above, below, leftOfPicture, rightOfPicture})
      enableDlgItem(*this, id, !subject_.isFreeText);
    offerMetadata();
  }

  // Runs again when `metadata_` calls back, so it works out both buttons anew. A button is off
  // while it would insert nothing.
  void offerMetadata() {
    enableDlgItem(*this, insertExif, !metadata_.of(subject_.path).exifText.empty());
    enableDlgItem(*this, insertIptc, !metadata_.of(subject_.path).iptcText.empty());
  }

  // Puts the dialog's left edge at the element's right edge, centred on its height: a centre at
  // 500 and a height of 300 give a top of 350. The size is settled first because the height goes
  // into this. An empty rectangle leaves no element to stand beside.
  void standBeside(const QRect& element) {
    if (element.isEmpty()) return move(placeOverPanel(*this));
    adjustSize();
    move(element.right(), element.center().y() - height() / 2);
  }

  // Refills the field and selects everything, so the next key replaces it. It mustn't run after
  // each keystroke for that reason.
  void showText() {
    setDlgItemText(*this, textField, settings_.text.text);
    field().setFocus();
    field().selectAll();
  }

  void showSettings() {
    const PageText& text = settings_.text;
    for (const auto& [id, placement] : placements) setItemCheck(*this, id, text.placement == placement);
    for (const auto& [id, alignment] : alignments) setItemCheck(*this, id, text.alignment == alignment);
    setDlgItemText(*this, fontDescription, describeTextFont(text.font));
    setItemBitmap(*this, turn, "text-turn-" + std::to_string(text.quarterTurns));
    setItemCheck(*this, mirrorVertically, text.flipV);
    setItemCheck(*this, mirrorHorizontally, text.flipH);
    // Entries count from 1 and scopes from 0, so `selected`, which is 1, stands at 2. Without a
    // scope the list is hidden and its entry doesn't matter.
    comboSetSelection(*this, scopeList, int(settings_.scope.value_or(TextScope::noPicture)) + 1);
    // The current text takes the same way through a preset record as the stored ones, so what a
    // record doesn't keep can't make them differ. A match at index 1 selects entry 5; without a
    // match the entry for saving is shown.
    const auto matching = std::ranges::find(presets_, readTextPreset(textPresetOf(text)));
    comboSetSelection(
        *this, presetList,
        matching == presets_.end() ? saveEntry : firstPreset + int(matching - presets_.begin()));
  }

  // Fills the list and `presets_` in step: a record that doesn't parse is left out of both, so
  // entry n is always `presets_[n - 4]`.
  void fillPresets() {
    comboClear(*this, presetList);
    presets_.clear();
    for (const Text entry : {Text::savePictureTextPreset, Text::deletePictureTextPresets})
      comboAddString(*this, presetList, stringText(entry));
    comboAddSeparator(*this, presetList);
    for (const ListedRecord& listed : listRecords(store_, textPresetType, {.isSorted = true})) {
      const auto preset =
          readTextPreset(store_.readRecord(textPresetType, listed.id).value_or(RecordBytes()));
      if (!preset) continue;
      presets_.push_back(*preset);
      comboAddString(*this, presetList, listed.name);
    }
  }

  // Saving and deleting change the store, so the list is read again afterwards. A chosen preset
  // has to be taken before that, while the entry still fits `presets_`.
  void choosePreset(int entry) {
    const Presets presets{.type = textPresetType,
                          .current = [this] { return textPresetOf(settings_.text); },
                          .apply = {},
                          .namePrompt = Text::metaPresetPrompt,
                          .namePrefix = stringText(Text::pictureTextTitle) + "_"};
    if (entry == saveEntry) saveCurrentAsPreset(this, store_, presets);
    if (entry == deleteEntry) deletePresets(this, store_, presets);
    // This replaces the whole text with its font and placement, but leaves the scope alone.
    if (entry >= firstPreset) settings_.text = presets_.at(std::size_t(entry - firstPreset));
    fillPresets();
    showText();
  }

  // The text goes in at the caret and replaces a selection, which right after opening is the whole
  // text.
  void insert(const std::string& text) {
    field().insertPlainText(QString::fromStdString(text));
    field().setFocus();
    readText();
  }

  // Takes the typed text through the rich text and back, and so stores what that form can hold.
  // The field is rewritten only if this changed something, because rewriting loses the caret,
  // which then goes to the end.
  void readText() {
    const std::string typed = getDlgItemText(*this, textField);
    settings_.text.text = plainTextOf(richTextOfPlain(typed, {}, TextAlignment::left));
    if (settings_.text.text == typed) return;
    setDlgItemText(*this, textField, settings_.text.text);
    field().moveCursor(QTextCursor::End);
  }

  // Each font tried goes straight into the settings and to the caller. `former` has to be a copy,
  // since `font` is overwritten by then; it comes back after a cancel, and `onCommand` shows the
  // final state.
  void askForFont() {
    TextFont& font = settings_.text.font;
    const TextFont former = font;
    font = chooseTextFont(this, former, [&](const TextFont& tried) {
             font = tried, show_(settings_);
           }).value_or(former);
  }

  // Works as `askForFont` does, on the colour within the same font.
  void askForColor() {
    PageColor& color = settings_.text.font.color;
    const PageColor former = color;
    color = chooseTextColor(this, former, [&](PageColor tried) {
              color = tried, show_(settings_);
            }).value_or(former);
  }

  // Applies one command to the settings; an id that matches nothing here changes nothing.
  void change(int id) {
    PageText& text = settings_.text;
    for (const auto& [item, placement] : placements)
      if (id == item) text.placement = placement;
    for (const auto& [item, alignment] : alignments)
      if (id == item) text.alignment = alignment;
    if (id == textField) readText();
    if (id == chooseFont) askForFont();
    if (id == chooseColor) askForColor();
    // With Shift it turns back by one, written as three forward so that the remainder never gets
    // negative: 0 becomes 3, and without Shift 3 becomes 0.
    if (id == turn) text.quarterTurns = (text.quarterTurns + (isShiftHeld() ? 3 : 1)) % 4;
    if (id == mirrorVertically) text.flipV = !text.flipV;
    if (id == mirrorHorizontally) text.flipH = !text.flipH;
    if (id == insertExif) insert(metadata_.of(subject_.path).exifText);
    if (id == insertIptc) insert(metadata_.of(subject_.path).iptcText);
    if (id == scopeList) settings_.scope = TextScope(comboGetSelection(*this, scopeList) - 1);
    if (id == presetList) choosePreset(comboGetSelection(*this, presetList));
    if (id == placeholderMenu) {
      if (const auto token = choosePlaceholder(*findItem(id))) insert(*token);
    }
    // Goes back to the state at opening, scope included. The field needs its own refill, as
    // `showSettings` doesn't touch it.
    if (id == reset) settings_ = atOpening_;
    if (id == reset || id == selectAll) showText();
  }

  // OK and cancel become the base class's commands and leave early, so neither alters the settings
  // any more.
  void onCommand(int id) override {
    if (id == ok || id == cancel) return CblDialog::onCommand(id == ok ? okCommand : cancelCommand);
    change(id);
    showSettings();
    show_(settings_);
    CblDialog::onCommand(id);
  }

  /// The main Enter key makes a new line; that of the keypad is OK.
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Enter)
      return CblDialog::eventFilter(watched, event);
    sendCommand(ok);
    // The key ends here, or the field would still add a line.
    return true;
  }

  TaggedRecordFile& store_;
  const ImageTextSettings atOpening_;
  ImageTextSettings settings_;
  TextSubject subject_;
  std::function<void(const ImageTextSettings&)> show_;
  std::vector<PageText> presets_;
  // Being the last member it is destroyed first, so `subject_`, which its callback reads, is still
  // there.
  MetadataCache metadata_{[this] { offerMetadata(); }};
};

}  // namespace

std::optional<ImageTextSettings> runTextPropertiesDialog(QWidget* owner, TaggedRecordFile& appStore,
                                                         const ImageTextSettings& settings,
                                                         const TextSubject& subject,
                                                         std::function<void(const ImageTextSettings&)> show) {
  CblTextPropertiesDialog dialog(owner, appStore, settings, subject, std::move(show));
  // Whatever `show` displayed last isn't taken back here; after a cancel that is up to the caller.
  if (dialog.runModal() != okCommand) return {};
  return dialog.settings();
}

// Each style brings its own separator, and the word for regular stands in when none is on.
std::string describeTextFont(const TextFont& font) {
  std::string styles;
  for (const auto& [isOn, name] : {std::pair(font.bold, Text::fontBold),
                                   {font.italic, Text::fontItalic},
                                   {font.underline, Text::fontUnderlined},
                                   {font.strikeout, Text::fontStruckOut}})
    if (isOn) styles += stringText(name) + "; ";
  if (styles.empty()) styles = stringText(Text::fontRegular) + "; ";
  const auto [red, green, blue] = font.color;
  // Whole sizes go without a decimal, others get one: 8 against 8.5.
  return font.name + "; " + formatFixedPoint(font.points, font.points == int(font.points) ? 0 : 1) + "; " +
         styles + stringText(Text::spaceRgb) + "(" + std::to_string(red) + "/" + std::to_string(green) + "/" +
         std::to_string(blue) + ")";
}
