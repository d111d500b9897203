#pragma once

#include <QObject>
#include <QTimer>
#include <functional>
#include <optional>

#include "filing/followers.h"
#include "print/layout/layout.h"
#include "print/layout/layout_undo.h"
#include "print/layout/print_settings.h"

/// The layout and the settings of the open print dialog. Everything changes them here, and whatever shows
/// them listens. Both are stored three seconds after a change.
class LayoutEditor : public QObject {
  Q_OBJECT

 public:
  using Change = std::function<void(Layout& layout)>;

  /// Begins with what the store has kept.
  LayoutEditor(TaggedRecordFile& appStore, EblMeasureUnit defaultUnit, const Paper& paper);

  const Layout& layout() const { return layout_; }
  const LayoutPage& page() const { return layout_.page(); }
  const PrintDialogSettings& settings() const { return settings_; }
  const Paper& paper() const { return paper_; }

  /// One step of Undo. A layout that would be too large for its document is refused, and the answer is false.
  bool change(const Change& apply);
  /// It belongs to the step before, as a change of the selection or of the current page does.
  bool amend(const Change& apply);

  /// A run is a drag or a typed number: one step of Undo, in which each change starts anew from the layout
  /// that the run began with. Any other change ends it.
  void beginRun();
  void changeRun(const Change& apply);
  void endRun() { runStart_.reset(); }
  void cancelRun();
  bool isInRun() const { return runStart_.has_value(); }

  bool canUndo() const { return undo_.canUndo(layout_); }
  void undo();
  /// Nothing that was before can be undone any more.
  void barrier();

  /// "Save" writes to this file from now on. Undoing the loading of a document brings its predecessor's back.
  void setDocumentPath(const std::string& path);
  /// The pages aren't as they were when their document was saved or loaded.
  bool hasUnsavedWork();

  void changeSettings(const std::function<void(PrintDialogSettings&)>& apply);
  using PaperChange = std::function<void(Layout& layout, const Paper& former)>;
  /// What the printer makes of the paper that was chosen. Only another choice of the user's moves elements:
  /// after `refit`, those that lie wholly outside come into the printable area, and the answer is true then.
  bool setPaper(const Paper& paper, const std::optional<PaperFormat>& chosen, const PaperChange& refit);

  /// Stores what has changed; false when the store didn't take it.
  bool keep();

 signals:
  void changed();
  void settingsChanged();
  void refused(const std::string& reason);

 private:
  bool take(Layout layout, const Change& apply);
  void keepSoon();
  void follow(std::span<const FiledPicture> changes);

  TaggedRecordFile& store_;
  Layout layout_, keptLayout_;
  PrintDialogSettings settings_, keptSettings_;
  Paper paper_;
  LayoutUndo undo_;
  std::optional<Layout> runStart_;
  std::optional<std::vector<LayoutPage>> savedPages_;  ///< After a new start only the document has them.
  QTimer keeping_;
  PictureFollower follower_;
};
