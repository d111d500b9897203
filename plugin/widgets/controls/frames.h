#pragma once

#include <QLayout>
#include <QWidget>
#include <memory>
#include <string>
#include <vector>

class QAbstractButton;

/// A title that folds away what stands below it.
class CblSection : public QWidget {
  Q_OBJECT
  Q_PROPERTY(bool open READ isOpen WRITE setOpen USER true)
 public:
  CblSection(const std::string& title, bool open);

  bool isOpen() const { return !body_->isHidden(); }
  void setOpen(bool open);
  QWidget& body() const { return *body_; }

 signals:
  void edited();

 private:
  QAbstractButton* title_;
  QWidget* body_;
};

/// Puts its items below one another, and begins a further column where the height doesn't suffice.
class WrappingColumn : public QLayout {
 public:
  WrappingColumn();

  void addItem(QLayoutItem* item) override { items_.emplace_back(item); }
  int count() const override { return static_cast<int>(items_.size()); }
  QLayoutItem* itemAt(int index) const override;
  QLayoutItem* takeAt(int index) override;

  Qt::Orientations expandingDirections() const override { return {}; }
  QSize sizeHint() const override;
  QSize minimumSize() const override;
  void setGeometry(const QRect& area) override;

 private:
  int columnWidth() const;

  std::vector<std::unique_ptr<QLayoutItem>> items_;
  int columns_ = 1;
};
