#include "qtdialogs/profiling/ui/chart_sheets.h"

namespace {

constexpr int chartTitleHeight = 50;
constexpr double chartTitlePoints = 15, chartLabelPoints = 6;

CblColorWheelChartPainter chartOfLevel(const NeutralityEdit& edit, GreyLevel level) {
  return {edit.levelColour(level), edit.stepAt(level), NeutralityEdit::maxIndex,
          level == GreyLevel::shadow ? Qt::white : Qt::black};
}

/// Paints the title at the top of the area, and what the chart was made of at its bottom.
Sheet chartTexts(const NeutralityEdit& edit, const QString& profileName, const QString& title) {
  const QStringList lines{profileName, "Schrittweite: " + QString::number(edit.step() / 10.0, 'f', 1),
                          dateAndTimeText()};
  return [=](QPainter& painter, const QRect& area) {
    painter.setPen(Qt::black);
    setSheetFont(painter, chartTitlePoints);
    painter.drawText(QRect(area.topLeft(), QSize(qRound(area.width() * 0.6), chartTitleHeight)),
                     Qt::AlignLeft, title);
    setSheetFont(painter, 8);
    for (int top = area.bottom() - 60; const QString& line : lines) {
      painter.drawText(QRect(area.left(), top, area.width(), 20), Qt::AlignLeft | Qt::AlignBottom, line);
      top += 19;
    }
  };
}

/// The name stands in the free corner beside its chart.
void paintChartName(QPainter& painter, const QRect& area, GreyLevel level) {
  const double down = level == GreyLevel::highlight ? 0.2 : level == GreyLevel::midtone ? 0.5 : 0.8;
  QRect place(area.left(), area.top() + int(down * area.height()), int(area.width() * 0.28), 40);
  if (level == GreyLevel::midtone) place.moveRight(area.right());
  painter.setPen(Qt::black);
  setSheetFont(painter, chartTitlePoints);
  painter.drawText(place, level == GreyLevel::midtone ? Qt::AlignLeft : Qt::AlignRight,
                   nameOfGreyLevel(level));
}

}  // namespace

const char* nameOfGreyLevel(GreyLevel level) {
  return level == GreyLevel::shadow ? "Schatten" : level == GreyLevel::midtone ? "Mitten" : "Lichter";
}

Sheet commonChartSheet(const NeutralityEdit& edit, const QString& profileName) {
  return [edit, texts = chartTexts(edit, profileName, "Testchart")](QPainter& painter, const QRect& page) {
    const QRect area = insetSheetArea(page);
    texts(painter, area);
    for (const auto& [level, position] : {std::pair(GreyLevel::highlight, ChartPosition::upperRight),
                                          std::pair(GreyLevel::midtone, ChartPosition::middleLeft),
                                          std::pair(GreyLevel::shadow, ChartPosition::lowerRight)}) {
      paintChartName(painter, area, level);
      setSheetFont(painter, chartLabelPoints);
      chartOfLevel(edit, level).drawChart(painter, area, position);
    }
  };
}

Sheet singleChartSheet(const NeutralityEdit& edit, const QString& profileName, GreyLevel level) {
  const Sheet texts = chartTexts(edit, profileName, QString("Testchart ") + nameOfGreyLevel(level));
  return [texts, chart = chartOfLevel(edit, level)](QPainter& painter, const QRect& page) {
    const QRect area = insetSheetArea(page);
    texts(painter, area);
    setSheetFont(painter, chartLabelPoints);
    chart.drawChart(painter, area.adjusted(0, chartTitleHeight - 1, 0, 0));
  };
}
