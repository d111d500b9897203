#pragma once

#include <QObject>
#include <QTimer>

#include "pipeline/preview/live_preview.h"
#include "widgets/background_work.h"

struct PreferencesRecord;
class Session;

/// Adds what the options say: how light the picture is outside the frames, and the monochrome preview. That
/// one shows the channel of the chosen filter, unless the user looks at another.
PreviewView viewWithOptions(PreviewView view, const PreferencesRecord& options);

/// Keeps the preview in step with the session: reads the picture and renders the frames' corrections, each on
/// a worker. The newest request wins.
class PreviewFeed : public QObject {
  Q_OBJECT
 public:
  explicit PreviewFeed(const Session& session);

  /// The result is empty until the first picture is read, and while another is.
  const RenderedPreview& rendered() const { return rendered_; }
  /// What is rendered from: the samples of a camera file aren't developed here.
  const PreviewPictures& loaded() const { return shown_; }
  bool isLoading() const { return isLoading_; }
  /// Loading has lasted so long that the user is told, and offered to stop it.
  bool keepsUserWaiting() const { return isLoading_ && !patience_.isActive(); }
  /// Gives the geometry of the last preview that was read; `rendered` may be a draft of the next.
  const PreviewGeometry& loadedGeometry() const { return loadedFor_; }
  /// Nothing more will change by itself.
  bool isIdle() const { return !isLoading_ && !delay_.isActive() && !rendering_.isBusy(); }

  const PreviewView& view() const { return view_; }
  template <class Edit>
  void editView(Edit edit) {
    edit(view_);
    startRendering(view_);
    emit viewChanged();
  }

  void showQuickView(QuickView quickView) {
    editView([=](PreviewView& view) { view.quickView = quickView; });
  }

  /// Shows these in place of the stored settings, until it is called without any. No file is made with them.
  void tryGreyConversion(const std::optional<GreyConversionSettings>& settings);

  /// Reads the picture, from the caches if they have it.
  void runPrescan(const PreviewGeometry& geometry);
  /// Shows another zoom or orientation; it reads only when it has to, and shows a draft meanwhile.
  void show(const PreviewGeometry& geometry);
  /// The same once the geometry has stopped changing.
  void showSoon(const PreviewGeometry& geometry);
  /// The preview is the last one that was read.
  void stopLoading();
  void clear();

  /// Call it after any change to frames, records or preferences.
  void render();
  /// The same when only frames have changed.
  void renderFrames();
  /// The same for a step of a drag: only the current frame has changed, and names the same records.
  void renderFrame();

 signals:
  void renderedChanged();
  void viewChanged();
  void loadingChanged();
  void progressed(float fraction);
  /// Follows `renderedChanged`.
  void prescanFinished();
  void failed(const std::string& reason);
  /// Nobody knew yet that the file is damaged.
  void damageFound();

 private:
  void load();
  void draft();
  void takeLoaded(const PreviewPictures& pictures, const PreviewGeometry& geometry);
  void startRendering(const PreviewView& view);
  void setLoading(bool isLoading);
  void take(RenderedPreview rendered, bool endsPrescan);

  const Session& session_;
  PreviewView view_;
  std::optional<GreyConversionSettings> greyOnTrial_;
  PreviewGeometry wanted_, loadedFor_;
  PreviewPictures loaded_;
  PreviewPictures whole_;  ///< the last that wasn't zoomed in, for drafts
  PreviewPictures shown_;  ///< `loaded_`, or a draft
  std::optional<RunOrder> order_;
  RenderedPreview rendered_;
  bool isLoading_ = false, isPrescanAsked_ = false, isPrescanLoaded_ = false, hasRenderFailed_ = false;
  QTimer delay_, patience_;
  LivePreview renderer_;  ///< the worker's
  BackgroundWork loading_, drafting_, rendering_, caching_;
};
