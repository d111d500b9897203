#pragma once

#include <QObject>

#include "colorcorrection/ui/masks/mask_controls.h"
#include "retouch/ui/dust/comparison_tool.h"
#include "retouch/ui/dust/detail_renderer.h"
#include "retouch/ui/dust/detail_surface.h"
#include "retouch/ui/dust/navigator_tool.h"
#include "widgets/background_work.h"

class PictureView;

/// What the dust dialog shows of the picture: a detail at full size in place of the preview, and the whole
/// frame in its navigator. It follows the frame's layers and the preferences by itself.
class DustDetail : public QObject {
 public:
  /// `takeRoad` gives the road with the masks and preferences of the moment.
  DustDetail(Workbench& workbench, PictureView& navigator, std::function<DustRoad()> takeRoad);
  ~DustDetail() override;

  /// Gets what is being done or has gone wrong; an empty text when the detail is up to date.
  std::function<void(const std::string& text)> showStatus;

  /// The detail and the navigator.
  std::vector<MaskSurface> maskSurfaces();
  /// Until the scope ends, Shift and Alt draw on the current mask of `masks`, which has these surfaces.
  ToolScope drawWithKeys(MaskControls& masks);
  /// After a stored mask has changed.
  void renderAgain();
  void setComparing(bool isComparing);
  /// The current layer with the values that the picture suggests. The user waits, and may cancel.
  std::optional<DefectRemovalSettings> estimate(QWidget* owner);

  /// Waits until the pictures are up to date.
  const ComparisonTool::Pictures& finish();

 private:
  struct Request {
    Rect view;
    DefectLayerBlock layers;
    DustView shown;
    bool isExpert;

    bool operator==(const Request&) const = default;
  };

  const DefectRemovalSettings& currentLayer() const;
  /// Whole preview pixels for one of the picture: more than one only for a frame that is much smaller.
  int magnification() const;
  Rect viewAround(Point middle) const;
  void moveView(const Rect& view);
  QTransform toPreview() const;
  QTransform toNavigator() const;
  void refresh();
  void showPictures(const DustPictures& done);
  void renderOverview();
  void followKeys();
  void paintMask(QPainter& painter) const;
  void repaint();

  Workbench& workbench_;
  PictureView& navigator_;
  std::function<DustRoad()> takeRoad_;
  const std::shared_ptr<DustRenderer> renderer_;
  const MaskPlacement placement_;
  const Rect frame_;
  Rect view_;
  std::optional<Request> requested_;
  std::shared_ptr<const Bitmap> original_, infrared_;  ///< what the tool's pictures were made of
  std::optional<StoredMask> mask_;
  bool darkensOutsideMask_ = false;

  ComparisonTool comparisonTool_;
  NavigatorTool navigatorTool_;
  DetailSurface onPreview_, onNavigator_;
  ToolScope previewScope_;
  BackgroundWork overview_, rendering_;
};
