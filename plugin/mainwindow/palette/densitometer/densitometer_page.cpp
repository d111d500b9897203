/*
 * Follows the pointer and the workbench, and keeps the table, swatch, close-up and buttons in step
 * with them. Pointer moves store a place in the image, and measure turns it into a pixel of the
 * present preview, reads its colours and fills the rows. Changes of preferences, frame or view go
 * through followView, which first ends view settings that no longer have a switch and only then
 * refreshes the page. User commands edit the workbench's preferences, frame or view, and the page
 * follows by the signals connected in the constructor.
 */
#include "mainwindow/palette/densitometer/densitometer_page.h"

#include <QPainter>
#include <cmath>

#include "colormanagement/ui/profile_hint.h"
#include "document/new_frames.h"
#include "mainwindow/frames/frame_edits.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/densitometer/readout_table.h"
#include "mainwindow/preview/preview_feed.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/item_values.h"
#include "widgets/picture/draw_bitmap.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/popup.h"
#include "workbench/preview_transform.h"

namespace {

// The numbers reach onCommand as they are. The entries of the space menu use spaceChoice plus
// their index, here 10200 to 10206, so those numbers must stay free. The last one equals a
// workbench command and can be posted on unchanged.
enum DensitometerItem {
  closeUp = 1055,
  swatch = 1102,
  gamutWarning = 1106,
  softProof = 1107,
  values = 1180,
  channelLabels = 1184,
  mirrorTopBottom = 1207,
  turn = 1208,
  mirrorLeftRight = 1209,
  navigator = 1210,
  densitometerHelp = 1370,
  spaceChoice = 10200,
  otherPlace = command::toggleDensitometerDock,
};
constexpr int densitometerTopic = 581;
constexpr int densitometerTips = 1548;
constexpr QSize closeUpSize(108, 108), swatchSize(80, 20);
constexpr int inkCount = 4, rgbCount = 3;

// One bit for each channel, the first lowest: 4 gives 15 and 3 gives 7.
constexpr unsigned allOf(int channelCount) {
  return (1U << channelCount) - 1;
}

// Needs the names to follow each other in the string table from firstText on. Bits 101 of three
// channels give the first and third name with a comma between them.
std::string channelNames(unsigned channels, int count, Text firstText) {
  std::string names;
  for (int channel = 0; channel < count; ++channel) {
    if (channels >> channel & 1)
      names += (names.empty() ? "" : ",") + stringText(textAfter(firstText, channel));
  }
  return names;
}

bool offersSoftProof(const PreferencesRecord& preferences) {
  const OutputColor output = preferences.CMS_Internal_to_Output;
  return output == OutputColor::profile || output == OutputColor::cmyk;
}

// One row of pixels, in the order of the colours. paintSwatch finds them again by their x.
Bitmap bitmapOf(const std::vector<RgbColor>& colors) {
  Bitmap bitmap(int(colors.size()), 1, 32);
  for (int x = 0; const RgbColor color : colors) {
    std::ranges::copy(std::array{color.red, color.green, color.blue}, bitmap.pixel(x++, 0));
  }
  return bitmap;
}

// Without a rendered screen the image is null, which the navigator and the magnifier's range check
// both take as nothing to draw.
ScreenPicture screenPictureOf(const RenderedPreview& rendered) {
  return {rendered.screen ? sharedImage(rendered.screen) : QImage(), rendered.pictures.geometry};
}

}  // namespace

DensitometerPage::DensitometerPage(MainWorkbench& workbench) : CblDialog(nullptr, {}), workbench_(workbench) {
  // The controls must exist before the lines below look them up by number.
  setContent(content());
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  registerDialogToolTips(*this, densitometerTips, [this](int id) -> std::optional<Hint> {
    if (id != softProof) return {};
    return Hint{stringText(Text::softProofHint) + "   " +
                buildProfileHint(workbench_.session().runSettings().colors)};
  });

  auto* table = item<ReadoutTable>(*this, values);
  setPartHints(*table, [table](QPoint place) {
    return table->isOnLabels(place) ? std::optional(getTableHint(densitometerTips, channelLabels))
                                    : std::nullopt;
  });
  // A click on the values moves on to the next space, and from the last back to the first: (6 + 1)
  // % 7 is 0.
  connect(table, &ReadoutTable::valuesClicked, this,
          [this] { chooseSpace((int(readoutSpace()) + 1) % readoutSpaceCount); });
  connect(table, &ReadoutTable::labelClicked, this, &DensitometerPage::toggleChannel);
  connect(table, &ReadoutTable::labelDoubleClicked, this, [this] { toggleChannel({}); });

  connect(&workbench, &Workbench::pointerMoved, this, [this](Point pixel) {
    const PreviewGeometry& geometry = workbench_.preview().geometry;
    // A pixel reaches from x to x + 1, so its middle is half a pixel further on. Its corner could
    // fall on the neighbour after the way to the image and back.
    const QPointF middle(pixel.x + 0.5, pixel.y + 0.5);
    // Outside the picture nothing changes, and the place measured before remains.
    if (workbench_.preview().isEmpty() || !seenRect(geometry).contains(middle)) return;
    // Its detail covers the preview.
    if (workbench_.commands().state(command::dustRemovalDialog).isPressed) return;
    // Kept in image coordinates, so that zooming or moving the preview doesn't lose the place.
    place_ = toImage(middle, geometry);
    measure();
  });
  // Both belong to the picture that has just gone: the place would point at something else, and
  // the navigator could show the wrong picture.
  connect(&workbench, &Workbench::pictureChanged, this, [this] {
    place_.reset();
    wholePicture_ = {};
  });
  connect(&workbench, &Workbench::preferencesChanged, this, &DensitometerPage::followPreferences);
  connect(&workbench, &Workbench::previewChanged, this, &DensitometerPage::followPreview);
  connect(&workbench, &Workbench::frameChanged, this, &DensitometerPage::followView);
  connect(&workbench.feed(), &PreviewFeed::viewChanged, this, &DensitometerPage::followView);
  // Comes last because it makes the reader and then updates the controls, which measure relies on.
  followPreferences();
}

Node DensitometerPage::content() {
  const auto small = [](DensitometerItem id, const char* art) { return toolButton(id, art).small(); };
  const auto fixed = [](QWidget& control) { control.setFixedSize(closeUpSize); };
  const auto wide = [](QWidget& control) {
    control.setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  };
  return column({
      row({canvas(closeUp, closeUpSize, std::bind_front(&DensitometerPage::paintCloseUp, this)).with(fixed),
           column({row({unitButton(spaceChoice, {}).atLeast(60),
                        canvas(swatch, swatchSize, std::bind_front(&DensitometerPage::paintSwatch, this))
                            .with(wide)}),
                   control<ReadoutTable>(values)})
               .stretched()}),
      row({stateButton(navigator, {"zoom-in", "navigator"}).small(), small(turn, "frame-turn"),
           small(mirrorLeftRight, "frame-mirror-left-right"),
           small(mirrorTopBottom, "frame-mirror-top-bottom"), space(), picture(gamutWarning, "warning", 16),
           small(softProof, "soft-proof"), helpButton(densitometerHelp, densitometerTopic),
           small(otherPlace, "tab-page")}),
  });
}

void DensitometerPage::onCommand(int id) {
  switch (id) {
    case spaceChoice:
      return offerSpaces(findItem(id)->mapToGlobal(findItem(id)->rect().bottomLeft()));
    case softProof:
      return workbench_.feed().editView([](PreviewView& view) { view.softProof = !view.softProof; });
    case navigator:
      return workbench_.editPreferences([](PreferencesRecord& preferences) {
        preferences.Internal_ShowRotate = !preferences.Internal_ShowRotate;
      });
    case turn:
    case mirrorLeftRight:
    case mirrorTopBottom:
      return orientFrame(id);
    case otherPlace:
      return workbench_.commands().post(id);
    default:
      break;
  }
}

bool DensitometerPage::onContextMenu(int id, QPoint place) {
  // Only the table has a menu; for other items the result says that nothing was done.
  if (id == values) offerSpaces(place);
  return id == values;
}

void DensitometerPage::showEvent(QShowEvent* event) {
  CblDialog::showEvent(event);
  // While hidden, measure returns at once, so the page has to catch up here.
  measure();
}

ReadoutSpace DensitometerPage::readoutSpace() const {
  // The stored number becomes an enum and an array index, so it is kept within 0 to 6: 9 is read
  // as 6 and -1 as 0.
  return ReadoutSpace(std::clamp(workbench_.preferences().General_Colour_Model, 0, readoutSpaceCount - 1));
}

void DensitometerPage::chooseSpace(int space) {
  workbench_.editPreferences(
      [=](PreferencesRecord& preferences) { preferences.General_Colour_Model = space; });
}

void DensitometerPage::offerSpaces(QPoint place) {
  MenuEntries entries;
  for (int index = 0; index < readoutSpaceCount; ++index) {
    entries.push_back(
        {spaceChoice + index, readoutSpaceName(ReadoutSpace(index)), index == int(readoutSpace())});
  }
  // Zero means that nothing was chosen, which is why the entries start at spaceChoice: 10203 -
  // 10200 gives space 3.
  if (const int chosen = choosePopupEntry(*this, place, entries)) chooseSpace(chosen - spaceChoice);
}

/// The preview stays as it lies, so the navigator shows what has happened.
void DensitometerPage::orientFrame(int id) {
  workbench_.editFrame([=](FrameSettings& frame) {
    const PreviewOrientation before = orientationOfFrame(frame);
    // Works on the orientation as displayed, not on the single fields, so that left and right mean
    // what the user sees. Shift turns the other way.
    setFrameOrientation(frame, id == turn ? turnDisplayedPicture(before, !isShiftHeld())
                                          : mirrorDisplayedPicture(before, id == mirrorLeftRight));
  });
  // The command is a switch, so it is sent only while the navigator is off; otherwise it would
  // hide it.
  if (!workbench_.preferences().Internal_ShowRotate) sendCommand(navigator);
}

bool DensitometerPage::proofsInks() const {
  return workbench_.feed().view().showsProof() && isOutputCmyk_;
}

// Can't hold together with switchesColors: this one needs proofsInks, the other its opposite. So a
// row's bit belongs to one set of channels at a time.
bool DensitometerPage::switchesInks() const {
  return proofsInks() && readoutSpace() == ReadoutSpace::cmyk;
}

bool DensitometerPage::switchesColors() const {
  return !proofsInks() && isColorFrame(workbench_.frame()) && readoutSpace() == ReadoutSpace::rgb;
}

/// Without a channel, and in place of none, all are shown.
void DensitometerPage::toggleChannel(std::optional<int> row) {
  // In other spaces the rows aren't channels of the preview, so clicks on their labels do nothing.
  if (!switchesInks() && !switchesColors()) return;
  const int count = switchesInks() ? inkCount : rgbCount;
  workbench_.feed().editView([&](PreviewView& view) {
    unsigned& channels = count == inkCount ? view.outputChannels : view.channels;
    // Row 1 turns 111 into 101, and a second click brings it back. Switching off the only one left
    // gives 0, and so does the sum in row 4, which is no ink; both end with all channels shown.
    channels = row && *row < count ? channels ^ (1U << *row) : 0;
    if (channels == 0) channels = allOf(count);
  });
}

void DensitometerPage::followPreferences() {
  const Session& session = workbench_.session();
  // Made anew, since its tables hold for the old settings. The reader and the flag below must both
  // be ready before followView, which uses them through measure and switchesInks.
  reader_.emplace(session.runSettings().colors, session.workingSpace(), session.host());
  isOutputCmyk_ = isOutputCmyk(session.runSettings().colors);
  followView();
}

void DensitometerPage::followPreview() {
  const RenderedPreview& rendered = workbench_.feed().rendered();
  // Kept while the whole picture is visible, because a zoomed rendering may lack parts that the
  // navigator needs.
  if (!rendered.pictures.geometry.isZoomed) wholePicture_ = screenPictureOf(rendered);
  measure();
  // The check of the view matters: the command below is a switch and would turn a proof that is
  // already off on again.
  if (rendered.softProofProblem.empty() || !workbench_.feed().view().softProof) return;
  // Holds its own copy of the text, as the rendering may be replaced before the message appears.
  // The proof goes off first, and the queued call shows the message after this handler has
  // returned.
  const auto tell = [this, problem = rendered.softProofProblem] { showError(problem, workbench_.window()); };
  sendCommand(softProof);
  QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
}

/// A view ends with the switch that could end it, so that the preview never stays in a way the user can't see
/// the reason for.
void DensitometerPage::followView() {
  PreviewFeed& feed = workbench_.feed();
  const PreviewView& view = feed.view();
  // The three conditions are worked out before the edit and copied into it, so that changing one
  // setting can't alter the decision on another. The return leaves the refresh to the run that
  // viewChanged starts.
  const bool endsProof = view.softProof && !offersSoftProof(workbench_.preferences());
  const bool endsInks = view.outputChannels != allOf(inkCount) && !switchesInks();
  const bool endsColors = view.channels != allOf(rgbCount) && !switchesColors();
  if (endsProof || endsInks || endsColors) {
    return feed.editView([=](PreviewView& changed) {
      if (endsProof) changed.softProof = false;
      if (endsInks) changed.outputChannels = allOf(inkCount);
      if (endsColors) changed.channels = allOf(rgbCount);
    });
  }

  // Later lines win over earlier ones: when only some channels are shown, their names replace the
  // name of the proof's space.
  std::string note =
      view.softProof ? readoutSpaceName(isOutputCmyk_ ? ReadoutSpace::cmyk : ReadoutSpace::rgb) : "";
  if (view.press.isValid()) note = "Tessaly";
  if (view.outputChannels != allOf(inkCount)) note = channelNames(view.outputChannels, inkCount, Text::cyan);
  if (view.channels != allOf(rgbCount)) note = channelNames(view.channels, rgbCount, Text::red);
  workbench_.shell().setTitleNote(note);
  showButtons();
  measure();
}

void DensitometerPage::showButtons() {
  const PreferencesRecord& preferences = workbench_.preferences();
  setDlgItemText(*this, spaceChoice, readoutSpaceName(readoutSpace()) + " ▾");
  setItemNumber(*findItem(navigator), preferences.Internal_ShowRotate);
  showDlgItem(*this, softProof, offersSoftProof(preferences));
  setItemCheck(*this, softProof, workbench_.feed().view().softProof);

  const FrameSettings& frame = workbench_.frame();
  const PreviewOrientation& preview = workbench_.session().orientation();
  // The buttons are marked by comparing the frame with the session's orientation. A frame that is
  // turned just as the preview is shows no mark.
  setItemInUse(*this, turn, frame.quarterTurns != preview.quarterTurns);
  setItemInUse(*this, mirrorLeftRight, frame.flipX != preview.flipX);
  setItemInUse(*this, mirrorTopBottom, frame.flipY != preview.flipY);
}

std::optional<Point> DensitometerPage::measuredPixel() const {
  if (!place_ || workbench_.preview().isEmpty()) return {};
  // The place may now lie outside the visible part, so the pixel need not be within the image;
  // paintCloseUp checks that before it draws.
  const QPointF position = toPreview(*place_, workbench_.preview().geometry);
  return previewPixelAt(position);
}

/// The last place stays measured, so that it can be watched while a correction is made.
void DensitometerPage::measure() {
  if (!isVisible()) return;
  const PreviewView& view = workbench_.feed().view();
  // Bits above the four inks are set so that the row of the sum, bit 4, is never dimmed. With only
  // the first ink shown, rows 1 to 3 are dimmed and rows 0 and 4 are not.
  const unsigned channels = switchesInks()     ? view.outputChannels | ~allOf(inkCount)
                            : switchesColors() ? view.channels
                                               : ~0U;
  std::vector<ReadoutTable::Row> rows;
  for (const std::string& label : readoutLabels(readoutSpace())) {
    // The size before the new row is added is that row's index, and so its bit.
    rows.push_back({.label = label, .isDimmed = !(channels >> rows.size() & 1)});
  }

  const std::optional<Point> pixel = measuredPixel();
  // Without a pixel or a colour the rows keep their labels but have no values, and the swatch
  // stays empty.
  std::optional<ColorReading> colors = pixel ? workbench_.readColor(*pixel) : std::nullopt;
  bool isOutOfGamut = false;
  swatch_ = {};
  if (colors) {
    colors = reader_->asDelivered(*colors, workbench_.frame(), readoutSpace());
    const ColorReadout before = reader_->read(colors->before, readoutSpace()),
                       after = reader_->read(colors->after, readoutSpace());
    for (std::size_t index = 0; index < rows.size(); ++index) {
      // The checked access throws if a space had more labels than values, instead of reading past
      // the end.
      rows[index].before = before.values.at(index);
      rows[index].after = after.values.at(index);
    }
    isOutOfGamut = after.printedInstead.has_value();
    // The third colour repeats the second when it can be printed, so the swatch then shows no
    // division on its right side.
    swatch_ = workbench_.toScreen(
        bitmapOf({colors->before, colors->after, after.printedInstead.value_or(colors->after)}));
  }
  item<ReadoutTable>(*this, values)->setRows(std::move(rows));
  showDlgItem(*this, gamutWarning, isOutOfGamut);
  findItem(swatch)->update();
  findItem(closeUp)->update();
}

void DensitometerPage::paintCloseUp(QPainter& painter, QSize size) const {
  painter.fillRect(QRect({}, size), palette().base());
  const ScreenPicture screen = screenPictureOf(workbench_.feed().rendered());
  const FrameSettings& frame = workbench_.frame();
  if (workbench_.preferences().Internal_ShowRotate) {
    // A zoomed preview still serves if it contains the entire frame, and it is the more current
    // one. Otherwise the picture from before the zoom takes its place.
    const bool isSeen = !screen.geometry.isZoomed || isShapeInside(shapeOf(frame), screen.geometry.shown);
    drawNavigator(painter, size, isSeen ? screen : wholePicture_, frame);
  } else if (const std::optional<Point> pixel = measuredPixel();
             pixel && screen.image.valid(pixel->x, pixel->y)) {
    drawMagnifier(painter, size, screen.image, *pixel, workbench_.preferences().General_Densio_Radius);
  }
}

void DensitometerPage::paintSwatch(QPainter& painter, QSize size) const {
  painter.fillRect(QRect({}, size), palette().base());
  if (swatch_.isNull()) return;
  const int half = size.width() / 2;
  painter.fillRect(0, 0, half, size.height(), swatch_.pixelColor(0, 0));
  // The right half takes the remainder of an odd width: 81 is split into 40 and 41.
  painter.fillRect(half, 0, size.width() - half, size.height(), swatch_.pixelColor(1, 0));
  // Must come after the fill above, as it covers the upper half of it with the colour as printed.
  painter.fillRect(half, 0, size.width() - half, size.height() / 2, swatch_.pixelColor(2, 0));
}
