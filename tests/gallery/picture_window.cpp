/*
 * Shows a main window with a picture, tools and a palette, and a dialog for its tones. One
 * Edit<Tones> links them: sliders, marker strip and reset button change its values, and the
 * functions passed to watch() bring the strip and the picture up to date. The window renders
 * through BackgroundWork and starts from the unchanged picture each time, so corrections don't
 * pile up.
 */
#include <QPainter>
#include <array>
#include <cmath>

#include "tests/gallery/exhibits.h"
#include "widgets/background_work.h"
#include "widgets/controls/marker_strip.h"
#include "widgets/dialog_items.h"
#include "widgets/edit.h"
#include "widgets/input/modal_scope.h"
#include "widgets/picture/draw_bitmap.h"
#include "widgets/picture/picture_view.h"
#include "widgets/windows/main_window.h"
#include "widgets/windows/popup.h"

namespace {

enum Item {
  view = 10,
  zoom,
  fit,
  fullSize,
  zoomIn,
  zoomOut,
  shape,
  lasso,
  polygon,
  channel,
  tones,
  film,
  pages,
  name,
  kind,
  midtones,
  contrast,
  balance,
  levels,
  reset,
  details,
  sharpen,
  scan
};

// The defaults are what reset returns to, and they aren't neutral: midtones start at 12.
struct Tones {
  int midtones = 12, contrast = 0, balance = 0;
  int shadow = 0, highlight = 255;
  bool sharpen = true;
};

/// About two million pixels: the photograph, or ramps without one.
QImage loadPicture(const QString& path) {
  QImage picture(path);
  if (picture.isNull()) {
    // Six colored pixels, three across and two down, are enough, as the smooth scaling below
    // blends them into ramps. They become 1730 x 1153 pixels.
    picture = QImage(3, 2, QImage::Format_RGB32);
    for (int i = 0; i < 6; ++i)
      picture.setPixelColor(i % 3, i / 3, QColor::fromHsv(i * 60, 120, 220 - i * 25));
  }
  // applyTones() steps through four bytes per pixel and relies on this format.
  return picture.scaled(1730, 1730, Qt::KeepAspectRatio, Qt::SmoothTransformation)
      .convertToFormat(QImage::Format_RGB32);
}

// Computes a table of 256 entries for each color and then looks the pixels up, which spares a
// power function per pixel. The picture comes by value, and bits() detaches it, so the caller's
// picture keeps its pixels.
QImage applyTones(QImage picture, const Tones& values) {
  std::array<std::array<uchar, 256>, 3> curves;  // blue, green, red, as the pixels lie
  for (int color = 0; color < 3; ++color) {
    // A gamma below 1 brightens. The balance pulls blue and red apart and leaves green alone: with
    // midtones 0 and balance 50, blue gets 1.41, green 1 and red 0.71.
    double gamma = std::exp2(-(values.midtones + values.balance * (color - 1) / 2.0) / 50);
    for (int level = 0; level < 256; ++level) {
      double tone = std::pow(
          std::clamp(double(level - values.shadow) / (values.highlight - values.shadow), 0.0, 1.0), gamma);
      // Contrast turns the line around the middle, 127.5, with a slope from 105 at -50 to 405 at
      // 50. A steep slope leaves the range of a byte, hence the clamp before the cast. With the
      // default values, level 128 becomes 142.
      curves[color][level] =
          uchar(std::clamp(127.5 + (tone - 0.5) * (255 + 3 * values.contrast), 0.0, 255.0));
    }
  }
  for (uchar *pixel = picture.bits(), *end = pixel + picture.sizeInBytes(); pixel != end; pixel += 4) {
    for (int color = 0; color < 3; ++color) pixel[color] = curves[color][pixel[color]];
  }
  return picture;
}

// Lets the user draw a frame. A press starts a new one, dragging moves its corner and the release
// puts it in place of the old one. Until then frame_ is untouched, so cancel() only has to drop
// drawn_, and it returns whether there was anything to drop. Drag and release need a press before
// them, as they use drawn_ without asking whether it is set.
class FrameTool : public PictureTool {
  void press(const PicturePointer& pointer) override { drawn_ = QRectF(pointer.position, QSizeF(0, 0)); }
  void drag(const PicturePointer& pointer) override { drawn_->setBottomRight(pointer.position); }
  void release(const PicturePointer&) override { frame_ = *std::exchange(drawn_, {}); }
  bool cancel() override { return std::exchange(drawn_, {}).has_value(); }
  void paint(QPainter& painter, double) const override {
    drawContrastOutline(painter, drawn_.value_or(frame_));
  }

  QRectF frame_ = {120, 90, 1200, 800};
  std::optional<QRectF> drawn_;
};

// Serves both the dialog and the palette. The item numbers may repeat there, since each is a
// dialog of its own, and binding to the same Edit makes both work on the same values.
Node toneSliders(Edit<Tones>& edit) {
  return column({
      row({label("Mitten:"), slider(midtones, -50, 50).bound(edit, &Tones::midtones), number(), label("%")}),
      row({label("Kontrast:"), slider(contrast, -50, 50).bound(edit, &Tones::contrast), number(),
           label("%")}),
      row({label("Farbbalance:"),
           slider(balance, -50, 50).ramp({0x4A78C8, 0x909090, 0xD8A040}).bound(edit, &Tones::balance),
           number()}),
  });
}

// Edits tones that belong to the caller. It keeps a reference, so the Edit must outlive the
// dialog.
class TonesDialog : public CblDialog {
 public:
  TonesDialog(QWidget* owner, Edit<Tones>& edit) : CblDialog(owner, "Tonwerte"), edit_(edit) {
    setContent(column({
        group("Umfang", {control<CblMarkerStrip>(levels, 0, 255, std::vector<QColor>{Qt::black, Qt::white})}),
        group("Gradation", {toneSliders(edit)}),
        row({button(reset, "Reset"), space(), button(cancelCommand, "Abbrechen"),
             defaultButton(okCommand, "OK")}),
    }));
    // Comes after setContent(), because strip() looks up a control that is created there.
    edit.watch(*this, [this](const Tones& values) {
      strip().setValue(0, values.shadow);
      strip().setValue(1, values.highlight);
    });
  }

 private:
  CblMarkerStrip& strip() const { return *item<CblMarkerStrip>(*this, levels); }

  void onCommand(int id) override {
    if (id == reset) edit_.set({});
    if (id == levels) {
      // Both markers are stored in a single change, so that watchers see them as a pair.
      edit_.change([this](Tones& values) {
        values.shadow = strip().value(0);
        values.highlight = strip().value(1);
      });
    }
    CblDialog::onCommand(id);
  }

  Edit<Tones>& edit_;
};

Node palettePages(Edit<Tones>& edit) {
  // The parameter hides the function of the same name, which is why the name field is made with
  // ::edit.
  return column({
      tabs(pages, {page("Allgemein", {row({label("Name:"), ::edit(name, "Rahmen 1")}),
                                      row({label("Bildtyp:"), combo(kind, {"Standard", "Landschaft"})}),
                                      section(details, "Tonwerte", {toneSliders(edit)}),
                                      check(sharpen, "Schärfen").bound(edit, &Tones::sharpen)}),
                   page("Rahmen", {row({verticalSlider(0, -10, 10), verticalSlider(0, 0, 10), space()})})}),
      row({space(), button(reset, "Optionen"), defaultButton(scan, "Bearbeiten")}),
  });
}

class PictureWindow : public CblMainWindow {
 public:
  explicit PictureWindow(const QString& path)
      : CblMainWindow(nullptr, "Bildfenster"), picture_(loadPicture(path)) {
    setContent(
        row({toolColumn({toolButton(zoomIn, "zoom-in"), toolButton(zoomOut, "zoom-out"), separator(),
                         splitButton(shape, {{lasso, "Lasso", "lasso"}, {polygon, "Polygon", "polygon"}}),
                         stateButton(channel, {"channel-all", "channel-red"}), separator(),
                         toolButton(tones, "histogram"), toolButton(film, "film")}),
             control<PictureView>(view)}));
    setStatusItems({unitButton(zoom, "Zoom")});
    addDock("palette", "Palette", new CblDialog(nullptr, "", palettePages(edit_)));
    setItemCheck(*this, shape, true);
    setItemInUse(*this, tones, true);
    enableDlgItem(*this, film, false);
    showHint({"Ziehen Sie einen Rahmen auf. Das Mausrad vergrößert."});
    pictureView().setMargin(12);
    pictureView().setTool(&frameTool_);
    keepOpenUnderDialogs(pictureView(), true);
    // The work gets copies of picture and values, so later edits can't reach into a rendering
    // under way. Copying the QImage is cheap, as its pixels are shared until someone writes.
    edit_.watch(*this, [this](const Tones& values) {
      rendering_.startNext([picture = picture_, values](Progress&) { return applyTones(picture, values); },
                           [this](const QImage& rendered) { pictureView().setPicture(rendered); });
    });
    // Waits here so that no rendering is still under way when the constructor returns.
    rendering_.finish();
  }

 private:
  PictureView& pictureView() const { return *item<PictureView>(*this, view); }

  void onCommand(int id) override {
    if (id == zoomIn || id == zoomOut) pictureView().setZoom(pictureView().zoom() * (id == zoomIn ? 2 : 0.5));
    // The dialog shares edit_ with the palette, so its changes also go to the function watching
    // above.
    if (id == tones) TonesDialog(this, edit_).runModal();
    if (id == zoom) {
      int chosen = choosePopupEntry(*findItem(zoom),
                                    {{fit, "Einpassen", pictureView().isFitted()}, {}, {fullSize, "100 %"}});
      // Any other result, as when nothing is chosen, leaves the zoom as it is.
      if (chosen == fit) pictureView().zoomToFit();
      if (chosen == fullSize) pictureView().setZoom(1);
    }
    CblDialog::onCommand(id);
  }

  QImage picture_;
  Tones tones_;
  // Built from tones_, which therefore has to be declared before it.
  Edit<Tones> edit_{tones_};
  FrameTool frameTool_;
  // Declared last and so destroyed first, while the picture and the values still exist.
  BackgroundWork rendering_;
};

void openTonesDialog() {
  Tones values;
  Edit<Tones> edit(values);
  TonesDialog(nullptr, edit).runModal();
}

}  // namespace

std::vector<Exhibit> pictureExhibits(const QString& photograph) {
  // The path is captured by value, as the exhibit is opened after the caller's string is gone. The
  // window gets 500 milliseconds to settle instead of the usual 100.
  return {{"picture-window", [=] { PictureWindow(photograph).runModal(); }, 500}, {"tones", openTonesDialog}};
}
