#include "tests/monkey/step.h"

#include <QStringList>
#include <numeric>

QString Step::toLine() const {
  return QStringList{gesture, window, control, QString::number(luck), remark}.join('\t');
}

Step Step::fromLine(const QString& line) {
  const QStringList fields = line.split('\t');
  return {fields.value(0), fields.value(1), fields.value(2), fields.value(3).toUInt(), fields.value(4)};
}

std::size_t Dice::byWeight(const std::vector<double>& weights) {
  double rest = std::accumulate(weights.begin(), weights.end(), 0.0) * roll() / std::mt19937::max();
  std::size_t position = 0;
  while (position + 1 < weights.size() && (rest -= weights[position]) >= 0) ++position;
  return position;
}
