#pragma once

#include <QGroupBox>
#include <QImage>

class QLabel;
class QProgressBar;

/// Shows what is being worked on, which step runs, how far it has come, and the picture.
class CblProgress : public QGroupBox {
 public:
  explicit CblProgress(QWidget* parent = nullptr);

  void slotSetStatus(const QString& text);
  void slotSetWork(const QString& text);
  /// A fraction outside 0 to 1 counts as the nearer end.
  void slotSetProgress(double fraction);
  /// The picture is fitted into a square. An empty one leaves only the square.
  void slotSetPicture(const QImage& picture);

 private:
  QLabel* status_;
  QLabel* work_;
  QProgressBar* bar_;
  QLabel* picture_;
};
