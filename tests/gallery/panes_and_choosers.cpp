/*
 * Shows combo boxes with icons, color and path controls, and the choosers for names, folders and
 * files. The first exhibit builds a dialog whose combo boxes start empty and are filled before it
 * runs. The others only call a chooser, and the one for opening images first installs a reader for
 * previews and creates sample pictures to choose from.
 */
#include <QDir>
#include <QImageReader>
#include <QPainter>
#include <QTemporaryDir>

#include "platform/string_table.h"
#include "tests/gallery/exhibits.h"
#include "widgets/controls/color_swatch.h"
#include "widgets/controls/combo_items.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/look/artwork.h"
#include "widgets/standard/choosers.h"
#include "widgets/windows/hints.h"

namespace {
enum Item { toolChoice = 10, folderChoice, swatch, removeButton, zoomIn, zoomOut, film, outputPath };
}

namespace {

/// A folder with a few pictures, for as long as the program runs.
std::string pictureFolder() {
  // Being static, the folder outlives this call, so the returned path stays valid; its destructor
  // removes the folder when the program ends. A further call writes the same three pictures again.
  static QTemporaryDir folder;
  for (const char* name : {"Boote.jpg", "Küste.jpg", "Markt.jpg"}) {
    QImage picture(900, 600, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient sky(0, 0, 0, 600);
    sky.setColorAt(0, QColor(90, 140, 200));
    sky.setColorAt(1, QColor(245, 215, 160));
    painter.fillRect(picture.rect(), sky);
    // The darker area begins at 420 and is 180 high, which reaches the lower edge at 600.
    painter.fillRect(0, 420, 900, 180, QColor(60, 90, 110));
    picture.save(folder.filePath(name));
  }
  return folder.path().toStdString();
}

Node panesAndColors() {
  return column(
      {row({label("Werkzeug:"), combo(toolChoice)}), row({label("Ordner:"), combo(folderChoice)}),
       row({label("Farbe:"), control<CblColorSwatch>(swatch, RgbColor{210, 140, 60}), space(),
            toolButton(removeButton, "delete"), toolButton(zoomIn, "zoom-in"),
            toolButton(zoomOut, "zoom-out"), toolButton(film, "film")}),
       row({label("Ziel:"),
            control<CblPathLabel>(outputPath, std::string("/home/anna/Bilder/Ausgabe/Urlaub/Küste.tif"))})});
}

// Adds texts and icons to the two combo boxes. An entry must be added before it can be styled.
void fillPanesAndColors(const CblDialog& dialog) {
  for (int tool = 0; tool < 3; ++tool)
    comboAddString(dialog, toolChoice, stringText(textAfter(Text::lassoTool, tool)));
  for (int tool = 0; tool < 3; ++tool) {
    constexpr const char* art[] = {"lasso", "polygon", "brush"};
    // Entries count from 1, hence tool + 1. The icons have to keep the order of the texts added
    // above.
    comboSetItemStyle(dialog, toolChoice, tool + 1, {.icon = artwork(art[tool])});
  }

  int depth = 0;
  for (const char* folder : {"Ablage", "Bilder", "Urlaub 2026"}) {
    comboAddString(dialog, folderChoice, folder);
    // The count is the number of the entry just added. The indent grows from 0 to 2, which shows
    // the folders as nested in one another.
    comboSetItemStyle(dialog, folderChoice, comboGetCount(dialog, folderChoice),
                      {.icon = artwork("open"), .indent = depth++});
  }
  comboAddSeparator(dialog, folderChoice);
  comboAddString(dialog, folderChoice, stringText(Text::addNavigatorRootToFavorites));
  comboAddString(dialog, folderChoice, stringText(Text::deleteFavorites));
  // Asking for the count again finds the last entry without having to know how the separator is
  // counted.
  comboSetItemStyle(dialog, folderChoice, comboGetCount(dialog, folderChoice), {.disabled = true});
}

void openPanesAndColors() {
  CblDialog dialog(nullptr, "Felder und Farben", panesAndColors());
  fillPanesAndColors(dialog);
  dialog.runModal();
}

// Only the functions are stored at program start. Texts, paths and sample pictures are asked for
// when an exhibit is opened.
const std::vector<Exhibit> choosers = {
    {"name", [] { askForName(nullptr, "Kurve_128", Text::curvePrompt); }},
    {"folder",
     [] { browseForFolder(nullptr, stringText(Text::chooseScratchFolder), QDir::homePath().toStdString()); }},
    {"open-image",
     [] {
       setPreviewReader([](const std::string& path, int side) {
         QImageReader reader(QString::fromStdString(path));
         // The size is asked for before decoding; an empty one means that there is nothing to
         // preview.
         if (reader.size().isEmpty()) return Bitmap();
         // Fits the picture into a square of the given side: 900 x 600 becomes 300 x 200 for a
         // side of 300.
         reader.setScaledSize(reader.size().scaled(side, side, Qt::KeepAspectRatio));
         QImage picture = reader.read().convertToFormat(QImage::Format_RGB888);
         Bitmap bitmap(picture.width(), picture.height(), 24);
         // Lines are copied one by one because QImage pads them to multiples of four bytes. At a
         // width of 301, 903 bytes are copied out of 904.
         for (int y = 0; y < bitmap.height(); ++y) {
           std::copy_n(picture.constScanLine(y), bitmap.width() * 3, bitmap.row(y).data());
         }
         return bitmap;
       });
       showOpenImageFileDialog(nullptr, {.title = stringText(Text::imageFileNamePrompt),
                                         .filters = {{stringText(Text::imageFiles), "*.jpg;*.tif"}},
                                         .folder = pictureFolder(),
                                         .name = "Küste.jpg"});
     }},
    {"save",
     [] {
       showSaveFileDialog(nullptr, {.title = stringText(Text::outputSettingsTitle),
                                    .filters = {{"TIFF", "*.tif"}, {"JPEG", "*.jpg"}},
                                    .folder = QDir::homePath().toStdString(),
                                    .name = "Küste"});
     }},
};

}  // namespace

std::vector<Exhibit> paneExhibits() {
  // The list is constant, so a copy takes the additional exhibit at its front.
  std::vector<Exhibit> exhibits = choosers;
  exhibits.insert(exhibits.begin(), {"panes", openPanesAndColors});
  return exhibits;
}
