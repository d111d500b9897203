#pragma once

class LightTableWindow;

/// Lets the window take dragged pictures, folders and albums from now on; `drop_rules.h` says where.
void acceptLightTableDrops(LightTableWindow& window);
