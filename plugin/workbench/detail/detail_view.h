#pragma once

#include <array>
#include <optional>
#include <string>

#include "widgets/background_work.h"
#include "widgets/dialog.h"
#include "workbench/detail/detail_geometry.h"
#include "workbench/detail/detail_pane.h"
#include "workbench/detail/detail_place_tool.h"

/// A detail of the frame at full size, before and after a correction. Both come from the workbench's road, in
/// the background, and grow with the dialog. The user chooses the place on the preview or pulls the detail,
/// magnifies it, and holds the button on "after" to see "before" there. The picture's store keeps the place.
///
///     setContent(column({control<DetailView>(detail, &workbench).stretched(), ...}));
///     auto* view = item<DetailView>(*this, detail);
///     edit().watch(*view, [view](const FrameSettings& frame) { view->compare(withoutDust(frame), frame); });
///
/// While it is visible it has a tool on the preview. Tools that the dialog takes up later come before it.
class DetailView : public CblDialog {
  Q_OBJECT
 public:
  enum Item { afterPane = 1209, beforePane = 1210, zoomIn = 1414, zoomOut = 1415 };

  explicit DetailView(Workbench* workbench);
  ~DetailView() override;

  /// Both frames have the same place and size. Only a side that has changed is made anew.
  void compare(const FrameSettings& before, const FrameSettings& after);
  /// They stand in place of "Vorher" and "Nachher".
  void setCaptions(const std::string& before, const std::string& after);
  void setMonochrome(bool monochrome);
  /// Call it after a change to a record that the frames name, such as a mask, and when they name another one.
  void renderAgain();

  /// The middle of the detail, in inches.
  DoublePoint place() const { return place_; }
  void setPlace(DoublePoint place);
  /// Waits until both sides are up to date.
  void finish() { rendering_.finish(); }

 signals:
  void placeChanged();

 protected:
  void onCommand(int id) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  struct Side {
    DetailPane* pane = nullptr;
    FrameSettings frame = {};
    DetailPicture picture = {};
    std::optional<FrameSettings> rendered = {};  ///< the frame that gave `picture`
  };
  struct Job;

  DetailGeometry geometry() const { return {after_.frame, workbench_.picture()}; }
  Rect view(int zoom) const { return geometry().viewAround(place_, after_.pane->room(zoom)); }
  void refresh();
  void render();
  void take(const Job& job);
  void showPictures();

  Workbench& workbench_;
  Road road_;  ///< kept, since it remembers what it has read
  Side before_, after_;
  DoublePoint place_;
  int zoom_ = 1;
  bool isMonochrome_ = false;
  bool isComparing_ = false;  ///< "before" stands on both sides
  DetailPlaceTool tool_;
  ToolScope toolScope_;
  BackgroundWork rendering_;
};
