#include <QAbstractButton>
#include <cmath>

#include "widgets/controls/slider.h"
#include "widgets/controls/tool_button.h"
#include "widgets/look/artwork.h"
#include "widgets/node.h"

QIcon Art::icon() const {
  return name.empty() ? artwork(number) : artwork(name);
}

NumberScale decimalScale(double minimum, double maximum, int decimals) {
  double steps = std::pow(10.0, decimals);
  return {minimum, maximum, decimals, [=](int position) { return position / steps; },
          [=](double number) { return static_cast<int>(std::lround(number * steps)); }};
}

Node Node::with(const std::function<void(QWidget&)>& option) const {
  Node node = *this;
  if (isArrangement()) {
    for (Node& child : node.children) child = child.with(option);
  } else {
    node.options.push_back(option);
  }
  return node;
}

Node Node::neutral(int position) const {
  return with([=](QWidget& slider) { dynamic_cast<CblSlider&>(slider).setNeutral(position); });
}

Node Node::byDefault(int position) const {
  return with([=](QWidget& slider) { dynamic_cast<CblSlider&>(slider).setDefault(position); });
}

Node Node::ramp(const std::vector<QColor>& colors) const {
  return with([=](QWidget& slider) { dynamic_cast<CblSlider&>(slider).setRamp(colors); });
}

Node Node::stretched(int shares) const {
  Node node = *this;
  node.share = shares;
  return node;
}

Node Node::aligned(Qt::Alignment side) const {
  Node node = *this;
  node.alignment = side;
  return node;
}

Node Node::atLeast(int width, int height) const {
  return with([=](QWidget& control) { control.setMinimumSize(width, height); });
}

Node Node::small() const {
  return with([](QWidget& button) { dynamic_cast<QAbstractButton&>(button).setIconSize({16, 16}); });
}

Node Node::opensMenu() const {
  return with([](QWidget& control) {
    if (auto* tool = dynamic_cast<CblToolButton*>(&control)) return tool->setOpensMenu(true);
    auto& button = dynamic_cast<QAbstractButton&>(control);
    button.setText((button.text() + " ▾").trimmed());
  });
}
