#pragma once

#include <QAbstractScrollArea>
#include <QTimer>
#include <functional>
#include <optional>
#include <unordered_map>

#include "browser/cell_painter.h"
#include "browser/grid_element.h"
#include "browser/picture_drag.h"
#include "browser/thumbnail_reader.h"
#include "thumbnails/listed_picture.h"

/// A scrolling pane of thumbnails in cells, which the user selects and drags. Its owner says where the cells
/// lie. Only the thumbnails near what is seen are kept in memory.
class CblThumbnailGrid : public QAbstractScrollArea {
  Q_OBJECT

 public:
  CblThumbnailGrid(const PictureSupply* supply, CellShape shape, EblDragSourceKind dragKind);

  /// Later elements lie on top of earlier ones.
  const GridElements& elements() const { return elements_; }
  /// An element whose file was here before, unchanged or without a time, keeps what was read of it.
  void setElements(GridElements elements);
  /// Serves all changes but those of an element's file.
  void changeElements(const std::function<void(CblRotatableElement&)>& change);
  void changeElement(const std::string& path, const std::function<void(CblRotatableElement&)>& change);
  /// The files have changed: their thumbnails and their orientations are read anew.
  void reloadThumbnails(const std::vector<std::string>& paths);
  void reloadAllThumbnails();

  const CblRotatableElement* findItemByPath(const std::string& path) const;
  /// The next element in reading order, or with a negative direction the one before; the ends are joined. The
  /// result is null when there is no other.
  const CblRotatableElement* getNextElement(const std::string& path, int direction) const;
  int count(EblItemFilter filter) const;
  /// They stand in reading order, as the user sees them.
  ListedPictures pictures(EblItemFilter filter = EblItemFilter::all) const;
  ListedPicture pictureOf(const CblRotatableElement& element) const;
  /// It is unturned, and null when it isn't in memory.
  QImage thumbnailOf(const std::string& path) const;

  void select(EblItemFilter filter);
  void deselectAll();
  /// Makes it the only selected element, and scrolls it into view.
  void selectElementByPath(const std::string& path);
  /// Does what the arrow key does. Without a selection it takes the first element.
  void moveSelection(Qt::ArrowType arrow);
  /// The topmost element whose cell holds a place of the viewport.
  const CblRotatableElement* elementAt(QPoint place) const;

  const CellShape& cellShape() const { return shape_; }
  void setThumbnailSizeClass(int step);
  /// It is shown while there are no elements.
  void setNote(const std::string& note);
  /// A scroll position for elements that are still to come.
  void scrollWhenFilled(QPoint position) { wantedScroll_ = position; }
  QPoint scrollPosition() const;

  /// Tells whether every cell that is seen has its thumbnail, or will get none; `isFinal` asks for the full
  /// ones.
  bool showsAllThumbnails(bool isFinal = false) const;
  bool isReading() const { return reader_.isBusy(); }
  int unreadCount() const { return reader_.unprepared(); }

 signals:
  /// Elements, their selection or what is known of them have changed.
  void changed();
  /// The user has pressed the left button in the pane, or used a key there.
  void touched();
  /// A double click, or Enter.
  void activated(const ListedPicture& picture);
  /// The pointer is over this place of a picture, from 0 to 1; the path is empty when it is over none.
  void hovered(const ListedPicture& picture, QPointF spot);
  void readingProgressed();

 protected:
  /// Gives the elements their places when they, their size or the pane's width have changed.
  virtual void arrangeItems(GridElements&) const {}
  /// Fills row after row, as many cells as the pane is wide.
  void arrangeInRows(GridElements& elements) const;
  /// Tells whether the order of the elements is that of the cells: Shift selects a run, and left and right
  /// follow it.
  virtual bool isOrdered() const { return true; }
  CellParts partsOf(const CblRotatableElement& element) const { return {element, shape_}; }
  /// The cells lie on a sheet, of which the viewport shows this part.
  QRect seenArea() const;
  QPoint toSheet(QPoint placeInViewport) const { return placeInViewport + seenArea().topLeft(); }
  QRect toViewport(const QRect& areaOfSheet) const { return areaOfSheet.translated(-seenArea().topLeft()); }
  /// Scrolls no further than it must to show this part of the sheet.
  void scrollTo(const QRect& areaOfSheet);
  void scrollToCell(const CblRotatableElement& element);

  /// Selects it alone, and leaves it where it is.
  void pick(const CblRotatableElement& element);

  void paintEvent(QPaintEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  bool viewportEvent(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  /// What the left button is doing.
  struct Gesture {
    QPoint start;      ///< on the sheet
    std::string path;  ///< of the pressed element; empty for a rubber band
    bool picksOnRelease = false;
    QRect band = {};
  };

  void layOut();
  void noteChange();
  /// From left to right and row after row, whichever lies on top.
  std::vector<const CblRotatableElement*> inReadingOrder() const;
  int thumbnailSide() const;
  void startThumbnailLoading();
  void wantSeenThumbnails();
  void takeThumbnail(const std::string& path, const ScreenThumbnail& read);
  void dropFarThumbnails();
  void trackHover(QPoint place);
  void trackBand(QPoint place);
  void startItemDrag();
  void paintCells(QPainter& painter, const QRegion& area, EblItemFilter filter) const;

  CellShape shape_;
  EblDragSourceKind dragKind_;
  GridElements elements_;
  std::unordered_map<std::string, std::size_t> indices_;
  std::unordered_map<std::string, ScreenThumbnail> thumbnails_;
  std::string note_;
  std::optional<QPoint> wantedScroll_;
  std::optional<Gesture> gesture_;
  QTimer telling_;  ///< joins the news of many thumbnails
  ThumbnailReader reader_;
};

/// `Qt::NoArrow` for other keys.
Qt::ArrowType arrowOfKey(int key);
