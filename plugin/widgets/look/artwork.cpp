#include "widgets/look/artwork.h"

#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmap>
#include <QRegularExpression>
#include <QSvgRenderer>
#include <cassert>
#include <unordered_map>

#include "resources/resources.h"

namespace {

/// The pictures are drawn for light windows; on dark ones their three colours change.
QByteArray inWindowColors(QByteArray picture) {
  if (QGuiApplication::palette().window().color().lightness() > 127) return picture;
  picture.replace("#404448", "#dcdcdc");  // lines
  picture.replace("#3c74a8", "#7fb2e5");  // what matters
  picture.replace("#d9e5f0", "#3a4c5e");  // areas
  return picture;
}

/// Draws an SVG at the size in use.
class PictureEngine : public QIconEngine {
 public:
  explicit PictureEngine(QByteArray picture) : picture_(std::move(picture)) {}

  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
    QSvgRenderer renderer(inWindowColors(picture_));
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    painter->save();
    if (mode == QIcon::Disabled) painter->setOpacity(0.35);
    renderer.render(painter, rect);
    painter->restore();
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
    QPixmap pixmap(size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    paint(&painter, QRect({}, size), mode, state);
    return pixmap;
  }

  QIconEngine* clone() const override { return new PictureEngine(*this); }

 private:
  QByteArray picture_;
};

std::unordered_map<int, std::string> readPictureTable() {
  std::unordered_map<int, std::string> pictures;
  for (const QByteArray& line : QByteArray::fromStdString(readResource("art.txt")).split('\n')) {
    QList<QByteArray> fields = line.split('\t');
    bool isNumber = false;
    int number = fields[0].toInt(&isNumber);
    if (isNumber && fields.size() > 1) pictures[number] = fields[1].toStdString();
  }
  return pictures;
}

std::string nameOfPicture(int number) {
  static const std::unordered_map<int, std::string> pictures = readPictureTable();
  auto found = pictures.find(number);
  return found == pictures.end() ? "" : found->second;
}

QByteArray readPicture(const std::string& name) {
  return QByteArray::fromStdString(readResource("art/" + name + ".svg"));
}

}  // namespace

QIcon artwork(const std::string& name) {
  QByteArray picture = readPicture(name);
  if (picture.isEmpty()) qWarning("There is no picture \"%s\"", name.c_str());
  assert(!picture.isEmpty());
  return picture.isEmpty() ? QIcon() : QIcon(new PictureEngine(picture));
}

QIcon artwork(int number) {
  if (number == 0) return {};
  const std::string name = nameOfPicture(number);
  if (name.empty()) qWarning("The table of artwork has no picture %d", number);
  return artwork(name);
}

/// The picture names the point that clicks, on its own grid: data-point="3 21".
QCursor artworkCursor(int number) {
  static const QRegularExpression pointAttribute(R"(viewBox="0 0 (\d+) \d+" data-point="(\d+) (\d+)\")");
  QByteArray picture = readPicture(nameOfPicture(number));
  QRegularExpressionMatch match = pointAttribute.match(picture);
  if (!match.hasMatch()) return Qt::ArrowCursor;

  constexpr int side = 24;
  double scale = static_cast<double>(side) / match.captured(1).toInt();
  QPixmap pixmap = QIcon(new PictureEngine(picture)).pixmap({side, side}, qApp->devicePixelRatio());
  return QCursor(pixmap, qRound(match.captured(2).toInt() * scale),
                 qRound(match.captured(3).toInt() * scale));
}
