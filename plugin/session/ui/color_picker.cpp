#include "session/ui/color_picker.h"

#include <QColorDialog>

#include "session/host_colors.h"
#include "session/session.h"

namespace {

constexpr RecordType customColorsType = "CCCu";
constexpr std::int32_t customColorsId = 128;

/// Red, green, blue and a spare byte each.
using CustomColors = std::array<std::array<std::uint8_t, 4>, 16>;

RgbColor rgbOf(const QColor& color) {
  return {std::uint8_t(color.red()), std::uint8_t(color.green()), std::uint8_t(color.blue())};
}

}  // namespace

std::optional<RgbColor> pickColor(QWidget* owner, Session& session, RgbColor color) {
  if (session.host().colorServices) return pickHostColor(session.host(), color);
  CustomColors custom{};
  session.appStore().readRecord(customColorsType, customColorsId, custom);
  for (int index = 0; const auto& parts : custom)
    QColorDialog::setCustomColor(index++, QColor(parts[0], parts[1], parts[2]));

  const QColor chosen = QColorDialog::getColor(QColor(color.red, color.green, color.blue), owner);
  if (!chosen.isValid()) return std::nullopt;
  for (int index = 0; auto& parts : custom) {
    const RgbColor kept = rgbOf(QColorDialog::customColor(index++));
    parts = {kept.red, kept.green, kept.blue, 0};
  }
  session.appStore().writeRecord(customColorsType, customColorsId, custom, "CustomColors");
  return rgbOf(chosen);
}
