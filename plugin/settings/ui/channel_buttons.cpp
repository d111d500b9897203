#include "settings/ui/channel_buttons.h"

#include <QVariant>

#include "widgets/dialog_items.h"

namespace {

/// The numbers of the pictures, for red, green, blue and for cyan, magenta, yellow.
struct ChannelArt {
  int model;
  int colors[3];
  int histogramModes[3];
};
constexpr int masterArt = 206;
constexpr ChannelArt rgbArt{202, {204, 208, 210}, {7037, 7038, 7039}};
constexpr ChannelArt cmyArt{203, {212, 214, 216}, {7037, 7041, 7042}};

/// Dialogs show their buttons anew with every step of a drag, so a picture that is there stays.
void setArt(const CblDialog& dialog, int id, int art) {
  constexpr const char* shownArt = "channelArt";
  QWidget* button = dialog.findItem(id);
  if (!button || button->property(shownArt).toInt() == art) return;
  button->setProperty(shownArt, art);
  setItemBitmap(dialog, id, art);
}

void setChannel(const CblDialog& dialog, int id, int art, bool isSelected) {
  setArt(dialog, id, art);
  if (dialog.findItem(id)) setItemCheck(dialog, id, isSelected);
}

}  // namespace

void setChannelButtonImages(const CblDialog& dialog, const ChannelButtons& buttons,
                            const ChannelButtonIds& ids) {
  const ChannelArt& art = buttons.isRgb ? rgbArt : cmyArt;
  setArt(dialog, ids.model, art.model);
  setChannel(dialog, ids.master, masterArt, buttons.selection & 1);
  for (int color = 0; color < 3; ++color) {
    setChannel(dialog, ids.colors[color], art.colors[color], buttons.selection & 2 << color);
  }
  if (buttons.histogramMode >= 0 && buttons.histogramMode <= 2)
    setArt(dialog, ids.histogramMode, art.histogramModes[buttons.histogramMode]);
}
