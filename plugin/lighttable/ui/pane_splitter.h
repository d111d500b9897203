#pragma once

#include <QSplitter>

/// Holds the overview, the large view and the album, in this order. One or two of them are shown.
class CblPaneSplitter : public QSplitter {
 public:
  enum Area { overviewArea, zoomArea, albumArea };

  CblPaneSplitter() : QSplitter(Qt::Vertical) {
    setChildrenCollapsible(false);
    setHandleWidth(6);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (int area = overviewArea; area <= albumArea; ++area) addWidget(new QWidget);
  }

  /// The share of the upper pane, while two are shown.
  float getSplitRatio() const {
    QList<int> heights = sizes();
    heights.removeAll(0);
    return heights.size() == 2 ? float(heights[0]) / float(heights[0] + heights[1]) : 0.5F;
  }

  void applySplit(bool showsOverview, bool showsZoom, bool showsAlbum, float ratio) {
    constexpr float whole = 100000;
    widget(overviewArea)->setHidden(!showsOverview);
    widget(zoomArea)->setHidden(!showsZoom);
    widget(albumArea)->setHidden(!showsAlbum);
    const int upper = std::max(1, int(whole * ratio)), lower = std::max(1, int(whole * (1 - ratio)));
    setSizes({upper, showsOverview ? lower : upper, lower});
  }
};
