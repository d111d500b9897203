#include "colorcorrection/ui/masks/mask_controls.h"

#include <QKeyEvent>
#include <algorithm>
#include <array>

#include "platform/string_table.h"
#include "settings/preferences.h"
#include "settings/ui/record_lists.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/tool_button.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"

MaskPlacement maskPlacementOnPreview(const Workbench& workbench) {
  const PictureFacts& picture = workbench.picture();
  return maskPlacementAsSeen(workbench.preview().geometry, {0, 0, picture.widthInches, picture.heightInches});
}

Node maskRow(MaskItems items) {
  const std::vector<ToolChoice> tools{{int(MaskShape::lasso), stringText(Text::lassoTool), "lasso"},
                                      {int(MaskShape::polygon), stringText(Text::polygonTool), "polygon"},
                                      {int(MaskShape::brush), stringText(Text::brushTool), "brush"}};
  // Its longest entry must not decide how wide the dialog is.
  const auto narrow = [](QWidget& list) { list.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); };
  return row({label("Maske:"), combo(items.combo).with(narrow).atLeast(126).stretched(),
              splitButton(items.toolButton, tools).small(), toolButton(items.addButton, "mask-add").small(),
              toolButton(items.subtractButton, "mask-subtract").small()});
}

MaskControls::MaskControls(CblDialog& dialog, Workbench& workbench, Description description)
    : QObject(&dialog), dialog_(dialog), workbench_(workbench), description_(std::move(description)) {
  if (description_.surfaces.empty()) {
    description_.surfaces = {{[&workbench] { return maskPlacementOnPreview(workbench); },
                              [&workbench](PreviewTool& tool) { return workbench.useTool(tool); }}};
  }
  for (const MaskSurface& surface : description_.surfaces) {
    tools_.push_back(std::make_unique<MaskTool>(
        MaskTool::Links{.placement = surface.placement,
                        .current = [this] { return currentMask(); },
                        .changed = [this](const StoredMask& mask, bool isNew) { keep(mask, isNew); },
                        .dismissed = [this] { putToolDown(); }}));
  }
  dialog.installEventFilter(this);
  connect(&workbench, &Workbench::frameChanged, this, &MaskControls::showMask);
  showMask();
  showTool();
}

std::optional<StoredMask> MaskControls::currentMask() const {
  const std::string name = description_.name();
  return name.empty() ? std::nullopt : findMask(own(), offered(), name);
}

MaskShape MaskControls::shape() const {
  const auto stored = MaskShape(workbench_.preferences().Internal_Mask_Mode);
  return stored < MaskShape::lasso || stored > MaskShape::brush ? MaskShape::lasso : stored;
}

void MaskControls::onCommand(int id) {
  const MaskItems& items = description_.items;
  if (id == items.toolButton) useToolButton();
  if (id == items.addButton) toggleTool(MaskAction::add);
  if (id == items.subtractButton) toggleTool(MaskAction::subtract);
  if (id == items.combo) {
    runEntry(comboGetItemData(dialog_, id, comboGetSelection(dialog_, id)), getDlgItemText(dialog_, id));
    showMask();
  }
}

/// A click begins a new mask; another tool from the button's menu goes on with the current one.
void MaskControls::useToolButton() {
  const auto chosen = std::uint8_t(item<CblSplitButton>(dialog_, description_.items.toolButton)->choice());
  if (MaskShape(chosen) == shape()) return toggleTool(MaskAction::replace);
  workbench_.editPreferences(
      [&](PreferencesRecord& preferences) { preferences.Internal_Mask_Mode = chosen; });
  if (action_ == MaskAction::subtract) return takeTool(MaskAction::subtract);
  takeTool(currentMask() ? MaskAction::add : MaskAction::replace);
}

void MaskControls::toggleTool(MaskAction action) {
  action_ == action ? putToolDown() : takeTool(action);
}

void MaskControls::takeTool(MaskAction action) {
  for (std::size_t i = 0; i < tools_.size(); ++i) {
    tools_[i]->choose(shape(), action);
    if (!action_) inUse_.push_back(description_.surfaces[i].useTool(*tools_[i]));
  }
  action_ = action;
  showTool();
}

void MaskControls::putToolDown() {
  for (const auto& tool : tools_) tool->choose(shape(), MaskAction::add);
  action_.reset();
  inUse_.clear();
  showTool();
}

MaskTool* MaskControls::lendTool(Qt::KeyboardModifiers modifiers, std::size_t surface) {
  MaskTool& tool = *tools_.at(surface);
  if (tool.isInGesture()) return &tool;
  if (!(modifiers & (Qt::ShiftModifier | Qt::AltModifier)) || !currentMask()) return nullptr;
  tool.choose(shape(), MaskAction::add);
  return &tool;
}

void MaskControls::showTool() {
  const MaskItems& items = description_.items;
  item<CblSplitButton>(dialog_, items.toolButton)->setChoice(int(shape()));
  setItemCheck(dialog_, items.toolButton, action_ == MaskAction::replace);
  setItemCheck(dialog_, items.addButton, action_ == MaskAction::add);
  setItemCheck(dialog_, items.subtractButton, action_ == MaskAction::subtract);
}

/// Escape ends the tool before it ends the dialog.
bool MaskControls::eventFilter(QObject* watched, QEvent* event) {
  const bool isBeingDestroyed = !dynamic_cast<CblDialog*>(watched);
  if (!action_ || isBeingDestroyed) return false;
  if (event->type() == QEvent::Hide && !event->spontaneous()) putToolDown();
  if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
    return false;
  putToolDown();
  return true;
}

void MaskControls::showMask() {
  const int list = description_.items.combo;
  const std::vector<std::string> names = listMasks(own(), offered());
  constexpr std::array entries{Text::noMask, Text::drawMask, Text::invertMask, Text::moveMask,
                               Text::deleteMasks};
  if (names != listed_) {
    comboClear(dialog_, list);
    for (const Text entry : entries) comboAddString(dialog_, list, stringText(entry), int(entry));
    if (!names.empty()) comboAddSeparator(dialog_, list);
    for (const std::string& name : names) comboAddString(dialog_, list, name);
    listed_ = names;
  }
  const auto found = std::ranges::find(names, description_.name());
  const bool hasMask = found != names.end();
  comboSetSelection(dialog_, list, hasMask ? int(entries.size()) + 2 + int(found - names.begin()) : 1);
  for (int index = 1; const Text entry : entries) {
    const bool isDisabled = entry == Text::deleteMasks
                                ? names.empty()
                                : (entry == Text::invertMask || entry == Text::moveMask) && !hasMask;
    comboSetItemStyle(dialog_, list, index++, {.disabled = isDisabled});
  }
}

void MaskControls::runEntry(int entry, const std::string& text) {
  putToolDown();
  switch (textWithId(entry)) {
    case Text::noMask:
      return description_.setName({});
    case Text::drawMask:
      return takeTool(MaskAction::replace);
    case Text::invertMask:
      if (const auto mask = currentMask()) keep(invertMask(*mask), false);
      return;
    case Text::moveMask:
      return takeTool(MaskAction::move);
    case Text::deleteMasks:
      return deleteMasks();
    default:
      (void)keepMask(own(), offered(), text);
      return description_.setName(text);
  }
}

std::optional<std::string> MaskControls::askNewMaskName() {
  const int number =
      std::max(nextMaskNumber(own(), correctionMaskType), nextMaskNumber(offered(), correctionMaskType));
  auto name =
      askForName(&dialog_, stringText(Text::maskPrefix) + std::to_string(number), Text::maskNamePrompt);
  while (name && findMask(own(), offered(), *name)) {
    const std::string taken = *name;
    name = uniqueMaskName(own(), correctionMaskType, taken);
    if (*name == taken) name = uniqueMaskName(offered(), correctionMaskType, taken);
  }
  return name;
}

std::vector<std::string> MaskControls::usedNames() const {
  return description_.usedNames ? description_.usedNames() : std::vector<std::string>();
}

/// A mask that another frame or step needs changes there only with the user's leave; else it is left, and the
/// change makes a new one.
std::optional<std::string> MaskControls::askNameForChange() {
  const std::string name = description_.name();
  if (shared_.contains(name) || std::ranges::count(usedNames(), name) == 0) return name;
  const Answer answer = showAlertDialog(
      &dialog_, AlertIcon::question,
      "Die Maske „" + name + "“ wird auch in einem anderen Rahmen oder Schritt dieses Bildes verwendet.",
      "Soll hier eine eigene Maske entstehen? Bei „Nein“ ändert sich die Maske überall.",
      AlertButtons::yesCancelNo);
  if (answer == Answer::yes) return askNewMaskName();
  if (answer != Answer::no) return {};
  shared_.insert(name);
  return name;
}

/// The one on offer changes with the picture's, unless it has come to be another. Years of masks must leave
/// the common store room for settings and presets.
bool MaskControls::save(const std::string& name, const StoredMask& mask) {
  constexpr std::size_t mostOffered = 500;
  const auto onOffer = readStoredMask(offered(), correctionMaskType, name);
  if (onOffer ? onOffer == findMask(own(), offered(), name)
              : offered().recordIds(correctionMaskType).size() < mostOffered)
    (void)saveStoredMask(offered(), correctionMaskType, name, mask);
  return saveStoredMask(own(), correctionMaskType, name, mask);
}

void MaskControls::keep(const StoredMask& mask, bool isNew) {
  const auto name = isNew ? askNewMaskName() : askNameForChange();
  if (!name) return;
  description_.noteUndo();
  if (!save(*name, mask)) {
    showError(fillText(Text::maskNotSaved, {*name}), &dialog_);
    return;
  }
  hasDrawn_ = true;
  description_.setName(*name);
  if (action_ == MaskAction::replace) takeTool(MaskAction::add);
  if (action_ == MaskAction::move) putToolDown();
  showChangedMasks();
}

/// Other pictures keep theirs.
void MaskControls::deleteMasks() {
  const std::vector<std::string> names = listMasks(own(), offered());
  TaggedRecordFile all = TaggedRecordFile().scratchCopy();
  for (std::int32_t id = 1; const std::string& name : names)
    all.writeRecord(correctionMaskType, id++, {}, name);
  DeletableRecords masks{correctionMaskType};
  for (const std::string& name : usedNames())
    if (const auto id = all.findRecordByName(correctionMaskType, name)) masks.usedIds.push_back(*id);
  description_.noteUndo();
  runDeleteRecordsDialog(&dialog_, stringText(Text::deleteMasksTitle), all, masks);
  for (const std::string& name : names) {
    if (all.findRecordByName(correctionMaskType, name)) continue;
    (void)deleteStoredMask(own(), correctionMaskType, name);
    (void)deleteStoredMask(offered(), correctionMaskType, name);
  }
  if (!currentMask()) description_.setName({});
  showChangedMasks();
}

void MaskControls::showChangedMasks() {
  workbench_.reloadRecords();
  if (description_.masksChanged) description_.masksChanged();
  showMask();
}
