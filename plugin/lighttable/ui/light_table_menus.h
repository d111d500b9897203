#pragma once

#include <QPoint>

class LightTableWindow;

/// Shows the menu below a tool button and does what the user chooses. Other ids do nothing.
void showLightTableMenu(LightTableWindow& window, int button);
/// The same for the overview and the album at a place of the screen; false for other items.
bool showPaneMenu(LightTableWindow& window, int pane, QPoint place);
