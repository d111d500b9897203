#pragma once

#include <QObject>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "colorcorrection/ui/masks/mask_tool.h"
#include "widgets/dialog.h"
#include "workbench/workbench.h"

/// Tells how masks fit the workbench's preview.
MaskPlacement maskPlacementOnPreview(const Workbench& workbench);

/// A picture that masks are drawn on.
struct MaskSurface {
  std::function<MaskPlacement()> placement;
  std::function<ToolScope(PreviewTool& tool)> useTool;
};

struct MaskItems {
  int combo = 1031, toolButton = 1333, addButton = 1390, subtractButton = 1391;
};

/// The row "Maske:": the list of masks with its commands, the tool, and buttons for adding and subtracting.
Node maskRow(MaskItems items = {});

/// Brings a `maskRow` to life: chooses, draws, inverts, moves and deletes masks of the picture, and offers
/// them to others. A tool stays in hand until Escape or a click on the pressed button; after a new mask's
/// first shape it adds. The dialog owns it.
///
///     setContent(column({maskRow(), correctionButtons()}));
///     keepRecords(workbench.deviceStore(), correctionMaskType);
///     masks_ = new MaskControls(*this, workbench, {
///         .name = [this] { return textFromField(layer().maskName); },
///         .setName = [this](const std::string& name) { edit().change(...); },
///         .noteUndo = [this] { noteUndo(); }});
///     // in onCommand:
///     masks_->onCommand(id);
class MaskControls : public QObject {
 public:
  struct Description {
    /// It gives the current mask's name, which is empty for none.
    std::function<std::string()> name;
    std::function<void(const std::string& name)> setName;
    /// Comes before the stored masks change.
    std::function<void()> noteUndo;
    /// The names of masks that something else in the picture needs. They can't be deleted.
    std::function<std::vector<std::string>()> usedNames = {};
    /// Without any, the workbench's preview is used.
    std::vector<MaskSurface> surfaces = {};
    /// Comes after the stored masks have changed, as does `Workbench::reloadRecords`.
    std::function<void()> masksChanged = {};
    MaskItems items = {};
  };
  MaskControls(CblDialog& dialog, Workbench& workbench, Description description);

  /// Takes every command of the dialog.
  void onCommand(int id);
  /// Shows name and list anew; it does so by itself when the frame changes.
  void showMask();
  std::optional<StoredMask> currentMask() const;
  /// The user has drawn or changed a mask here.
  bool hasDrawn() const { return hasDrawn_; }

  void takeTool(MaskAction action);
  void putToolDown();
  /// While no tool is in hand, Shift and Alt extend or cut the current mask: another tool hands its input to
  /// this one. It is null unless these keys ask for it or it is in a gesture.
  MaskTool* lendTool(Qt::KeyboardModifiers modifiers, std::size_t surface = 0);

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  TaggedRecordFile& own() const { return workbench_.deviceStore(); }
  TaggedRecordFile& offered() const { return workbench_.appStore(); }
  MaskShape shape() const;
  void useToolButton();
  void toggleTool(MaskAction action);
  void showTool();
  void runEntry(int entry, const std::string& text);
  void keep(const StoredMask& mask, bool isNew);
  std::optional<std::string> askNewMaskName();
  bool save(const std::string& name, const StoredMask& mask);
  std::vector<std::string> usedNames() const;
  std::optional<std::string> askNameForChange();
  void deleteMasks();
  void showChangedMasks();

  CblDialog& dialog_;
  Workbench& workbench_;
  Description description_;
  std::vector<std::unique_ptr<MaskTool>> tools_;  ///< one for each surface
  std::vector<ToolScope> inUse_;
  std::optional<MaskAction> action_;  ///< nothing while no tool is in hand
  std::optional<std::vector<std::string>> listed_;
  std::set<std::string> shared_;  ///< masks that the user lets change in the whole picture
  bool hasDrawn_ = false;
};
