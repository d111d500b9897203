#pragma once

#include <QImage>
#include <QObject>
#include <functional>
#include <optional>
#include <string>

#include "imaging/preview_pictures.h"
#include "imaging/row_source.h"
#include "platform/progress.h"
#include "settings/frames/frame_list.h"
#include "settings/picture_facts.h"
#include "workbench/preview_tool.h"

struct PreferencesRecord;
class QWidget;

enum class Refresh {
  live,     ///< more changes will follow, as in a drag; the user may have switched these pictures off
  settled,  ///< the preview shows it in any case
};

/// A colour of the preview before and after the corrections, in the working space.
struct ColorReading {
  RgbColor before, after;
};

/// The road of the open picture with the records and preferences of one moment, for any frame and on any
/// thread: how a dialog gets a detail that is exactly what the file will hold. Throws as `RowSource` does.
using Road = std::function<Rows(const FrameSettings& frame, Progress& progress)>;

/// All that a correction dialog knows of the open picture. The main window implements it. Whoever shows
/// something of it listens to its signals and shows it again.
class Workbench : public QObject {
  Q_OBJECT
 public:
  /// The owner of dialogs and messages.
  virtual QWidget* window() const = 0;
  /// Where a correction dialog opens for the first time, on the screen: beside the picture, over the palette.
  virtual QRect dialogPlace() const = 0;

  virtual const PictureFacts& picture() const = 0;

  /// The first is the current one. Never empty.
  virtual const FrameList& frames() const = 0;
  const FrameSettings& frame() const { return frames().front(); }
  virtual void changeFrame(const FrameSettings& frame, Refresh refresh) = 0;
  virtual void replaceFrames(FrameList frames) = 0;
  /// `edit` gets a copy of the current frame to change.
  template <class Edit>
  void editFrame(Edit edit, Refresh refresh = Refresh::settled) {
    FrameSettings changed = frame();
    edit(changed);
    changeFrame(changed, refresh);
  }

  virtual const PreferencesRecord& preferences() const = 0;
  virtual void changePreferences(const PreferencesRecord& preferences) = 0;
  /// `edit` gets a copy to change.
  void editPreferences(const std::function<void(PreferencesRecord& preferences)>& edit);
  /// Colours are shown as red, green and blue, and else as cyan, magenta and yellow.
  bool isRgbModel() const;

  virtual TaggedRecordFile& appStore() = 0;
  /// Gives the open picture's own store.
  virtual TaggedRecordFile& deviceStore() = 0;
  /// Call it after a change to a record that frames name, such as a mask: the preview reads them anew.
  virtual void reloadRecords() = 0;

  virtual const PreviewPictures& preview() const = 0;
  /// The mean around a preview pixel as the user sees it, over the square that the preferences choose, with
  /// the corrections of the current frame. It gives nothing outside the picture.
  virtual std::optional<ColorReading> readColor(Point position) const = 0;
  /// Pixels of the working space as the monitor must get them.
  virtual QImage toScreen(const Bitmap& bitmap) const = 0;
  virtual Road road() const = 0;

  /// Clicks and drags on the preview go to `tool`, which also paints over it, until the scope ends; also
  /// while a modal dialog is open. The newest tool has them, then the one before it again.
  virtual ToolScope useTool(PreviewTool& tool) = 0;
  virtual void repaintTools() = 0;

 signals:
  /// The current frame has changed, or another one has become current.
  void frameChanged();
  void preferencesChanged();
  /// Another picture is open, or the same in another mode.
  void pictureChanged();
  /// `preview` has new pictures.
  void previewChanged();
  /// The pointer stands on this preview pixel.
  void pointerMoved(Point position);
};
