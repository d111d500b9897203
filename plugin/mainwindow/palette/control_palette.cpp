#include "mainwindow/palette/control_palette.h"

#include "mainwindow/main_workbench.h"
#include "platform/string_table.h"
#include "widgets/dialog.h"
#include "widgets/held_keys.h"
#include "widgets/hints.h"

namespace {

enum Text { open = 26, quit = 31, scan = 82, productName = 300 };
constexpr int paletteTips = 367;

class ControlPalette : public CblDialog {
 public:
  explicit ControlPalette(CommandRegistry& commands) : CblDialog(nullptr, {}), commands_(commands) {
    setContent(column({space(), row({button(command::openOrPreview, stringText(open)),
                                     button(command::quit, stringText(quit)),
                                     defaultButton(command::scan, stringText(scan))})}));
    registerDialogToolTips(*this, paletteTips);
  }

  PaletteLinks links;

 private:
  void onCommand(int id) override { commands_.run(id, {heldModifiers()}); }

  CommandRegistry& commands_;
};

}  // namespace

PaletteLinks& addControlPalette(MainWorkbench& workbench) {
  auto* palette = new ControlPalette(workbench.commands());
  workbench.shell().addPanel("palette", stringText(productName), palette);
  return palette->links;
}
