#pragma once

#include <QFileSystemWatcher>
#include <QImage>
#include <QObject>
#include <QTimer>
#include <memory>
#include <optional>
#include <unordered_map>

#include "platform/tasks.h"
#include "print/dialog/canvas/paper_colors.h"
#include "print/layout/picture_size.h"
#include "thumbnails/thumbnail_service.h"

/// Reads the head of the file, on any thread. Without an orientation the file's own counts.
LayoutPicture readLayoutPicture(const std::string& path,
                                const std::optional<PreviewOrientation>& orientation = {});

/// The pixels of the pictures that the canvas shows. A picture has its thumbnail first, and then comes down
/// the road of the print at the size that it is seen in. What is no longer seen is kept only while there is
/// room.
class ScreenPictures : public QObject {
  Q_OBJECT

 public:
  struct Wish {
    std::string path;
    double width = 0, height = 0;  ///< The whole picture has so many pixels on the screen.
    DoubleRect part{0, 0, 1, 1};   ///< This is seen of it.
  };

  ScreenPictures(ThumbnailService thumbnails, PictureOrders orderFor,
                 std::shared_ptr<const PaperColors> colors);

  const PictureOrders& orders() const { return orderFor_; }
  const PaperColors& colors() const { return *colors_; }
  /// The pictures keep their old colours until they are read again.
  void setColors(std::shared_ptr<const PaperColors> colors);

  /// These take the place of all earlier wishes.
  void want(std::vector<Wish> wishes);
  bool isBusy() const { return running_ > 0; }

  /// Draws as `PageSources::drawPicture` does, with the best that there is. A file that can't be read is a
  /// marked box.
  void draw(QPainter& painter, const PagePicture& picture, const VisiblePart& part);

  /// It is null until the file was looked at, and for one that can't be read.
  const LayoutPicture* factsOf(const std::string& path) const;
  bool hasLookedAt(const std::string& path) const;
  /// Somebody else has looked at the file.
  void noteFacts(const LayoutPicture& facts);

 signals:
  void fileChanged(const std::string& path);
  /// There are other pixels or other facts.
  void arrived(const std::string& path);
  void colorsChanged();

 private:
  struct Rendition {
    QImage image;
    DoubleRect part{0, 0, 1, 1};
    bool isFinal = false;  ///< It has come down the road, in the colours that hold now.
    double askedWidth = 0;
    std::uint64_t lastUse = 0;

    double wholeWidth() const { return image.width() / part.width; }
  };
  struct Entry {
    std::optional<PictureFile> file;
    std::optional<LayoutPicture> facts;  ///< It has a value once the file was looked at.
    std::vector<Rendition> renditions;
    TaskId task = 0;  ///< At most one reads a file.
    bool isStale = false, needsThumbnail = true;
  };

  void cancelUnwanted();
  void startTasks();
  template <class Work, class Done>
  void startTask(const std::string& path, TaskOptions options, Work work, Done done);
  void readThumbnail(const Wish& wish);
  void readPicture(const Wish& wish);
  Wish readableWish(const Wish& wish, const LayoutPicture& facts) const;
  Rendition* renditionThatMeets(const Wish& wish, Entry& entry);
  void makeRoom();
  void watchFiles();
  void checkFiles();

  ThumbnailService thumbnails_;
  PictureOrders orderFor_;
  std::shared_ptr<const PaperColors> colors_;
  std::unordered_map<std::string, Entry> entries_;
  std::vector<Wish> wishes_;
  double reduction_ = 1;  ///< It is below 1 when the pictures that are seen would take too much memory.
  std::uint64_t clock_ = 0;
  int running_ = 0;
  QStringList watched_;
  QFileSystemWatcher watcher_;
  QTimer checking_;
  TaskGroup tasks_{{.priority = TaskGroup::Priority::high}};
};
