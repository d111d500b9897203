#pragma once

#include <QWidget>
#include <optional>
#include <string>
#include <vector>

/// The densitometer's numbers: a row for each channel, before and after the corrections.
class ReadoutTable : public QWidget {
  Q_OBJECT
 public:
  struct Row {
    std::string label;
    std::optional<int> before = {}, after = {};
    bool isDimmed = false;  ///< the preview doesn't show this channel
    bool operator==(const Row&) const = default;
  };

  ReadoutTable();

  const std::vector<Row>& rows() const { return rows_; }
  void setRows(std::vector<Row> rows);
  bool isOnLabels(QPoint place) const;

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 signals:
  void labelClicked(int row);
  void labelDoubleClicked();
  void valuesClicked();

 private:
  int rowHeight() const;
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

  std::vector<Row> rows_;
};
