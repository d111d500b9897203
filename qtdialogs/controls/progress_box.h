#pragma once

#include <QGroupBox>
#include <QImage>

class QLabel;
class QProgressBar;

/// Shows what is being worked on, which step runs, how far it has come, and the picture; nothing while there
/// is no work.
class CblProgress : public QGroupBox {
 public:
  explicit CblProgress(QWidget* parent = nullptr);

  /// An empty text says that there is no work.
  void slotSetStatus(const QString& text);
  void slotSetWork(const QString& text);
  /// A fraction outside 0 to 1 counts as the nearer end.
  void slotSetProgress(double fraction);
  /// The picture is fitted into a square.
  void slotSetPicture(const QImage& picture);

 private:
  QLabel* status_;
  QLabel* work_;
  QProgressBar* bar_;
  QLabel* picture_;
};
