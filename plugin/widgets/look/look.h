#pragma once

#include <QColor>
#include <QLinearGradient>
#include <vector>

class QApplication;

/// Gives all windows of the program their common look, whatever the desktop's: dark neutral greys that leave
/// the eye to the picture, one accent, flat and compact controls. Call it once, when the application object
/// exists.
///
/// What paints itself takes its colours from its palette: `base` for the ground of a graph, `mid` for its
/// grid, `dark` for quiet fills, `text` for curves, `highlight` for what is chosen or in use.
void applyLook(QApplication& application);

/// Around a picture: a middle grey, against which tones can be judged.
inline constexpr QColor pictureGround(0x6A, 0x6A, 0x6A);
inline constexpr QColor quietTextColor(0xA8, 0xA8, 0xA8);
inline constexpr QColor attentionColor(0xFF, 0x7B, 0x6E);

/// Colours at even distances from left to right.
QLinearGradient evenGradient(const std::vector<QColor>& colors, double left, double right);

inline constexpr double cornerRadius = 3;
inline constexpr double disabledOpacity = 0.35;
