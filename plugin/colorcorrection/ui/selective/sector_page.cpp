#include "colorcorrection/ui/selective/sector_page.h"

#include <QAbstractButton>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QTimer>

#include "colorcorrection/ui/selective/sector_preset_lists.h"
#include "colorcorrection/ui/selective/sector_strip.h"
#include "colorcorrection/ui/selective/sector_wheel.h"
#include "colorcorrection/ui/wheel/color_painting.h"
#include "colorcorrection/ui/wheel/step_bar.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/controls/number_field.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"

namespace {

enum Key { stepUp = 40003, stepDown = 40004, selectAll = 40008 };

constexpr int columns = 6, sectorChannels = 6;

struct Zoom {
  int fullScale;
  const char* text;
};
constexpr std::array<Zoom, 5> zooms{{{200, "0.25x"}, {100, "0.5x"}, {50, "1x"}, {25, "2x"}, {10, "4x"}}};

bool isField(int id) {
  return id >= SectorPage::firstField && id < SectorPage::firstField + columns * sectorChannels;
}

bool isHeader(int id) {
  return id >= SectorPage::firstHeader && id < SectorPage::firstHeader + columns;
}

/// The head of a column, which opens the presets of its sector.
class SectorHeader : public QAbstractButton {
 public:
  SectorHeader() {
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  }
  void setSector(int hue, bool isSelected) {
    hue_ = hue;
    isSelected_ = isSelected;
    update();
  }
  QSize sizeHint() const override { return {30, 14}; }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(isSelected_ ? QPen(palette().text(), 1.6) : QPen(Qt::NoPen));
    painter.setBrush(hueSwatch(hue_).darker(isSelected_ ? 100 : 125));
    painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 3, 3);
  }

 private:
  int hue_ = 0;
  bool isSelected_ = false;
};

Node bar(int id, SectorChange change, const char* letter) {
  return column({label(letter).aligned(Qt::AlignHCenter), control<StepBar>(id, change, 0).stretched()});
}

Node channelDot(int channel) {
  return canvas(SectorPage::firstChannel + channel, {12, 12},
                [channel](QPainter& painter, QSize size) {
                  painter.setRenderHint(QPainter::Antialiasing);
                  painter.setPen(Qt::NoPen);
                  painter.setBrush(hueSwatch(channelHues[channel]));
                  painter.drawEllipse(QRectF({}, size).center(), 5, 5);
                })
      .with([](QWidget& dot) { dot.setFixedSize(12, 12); });
}

}  // namespace

SectorPage::SectorPage(CblDialog& dialog, Workbench& workbench, Edit<SectorGrid>& grid, SelectiveView& view)
    : dialog_(dialog), workbench_(workbench), grid_(grid), view_(view) {}

bool SectorPage::showsTable() const {
  return workbench_.preferences().Internal_Show_CM6ETs;
}

int SectorPage::sectorOfField(int id) const {
  return sectorOfColumn((id - firstField) / sectorChannels);
}

Node SectorPage::content() {
  const auto scrolls = [this](const SectorGrid& grid) { return showsTable() && grid.sectors > columns; };
  return column({control<SectorStrip>(strip),
                 row({control<SectorWheel>(wheel).stretched(), bar(hueBar, SectorChange::hue, "H"),
                      bar(saturationBar, SectorChange::saturation, "S"),
                      bar(lightnessBar, SectorChange::lightness, "L")})
                     .stretched(),
                 row({toolButton(zoomOut, "zoom-out").small(), label(zoomText).atLeast(30),
                      toolButton(zoomIn, "zoom-in").small(), toolButton(linkButton, "channel-link").small(),
                      space(), toolButton(scrollLeft, "back").small().shownWhen(grid_, scrolls),
                      toolButton(scrollRight, "forward").small().shownWhen(grid_, scrolls),
                      button(presetButton, "Vorgaben").with([](QWidget& control) {
                        control.setFocusPolicy(Qt::TabFocus);
                      }),
                      toolButton(tableButton, "number-table").small()}),
                 numberTable().shownWhen(grid_, [this](const SectorGrid&) { return showsTable(); })});
}

Node SectorPage::numberTable() {
  Nodes headers{space()};
  for (int column = 0; column < columns; ++column)
    headers.push_back(control<SectorHeader>(firstHeader + column));
  Nodes rows{row(headers)};
  for (int channel = 0; channel < sectorChannels; ++channel) {
    Nodes cells{channelDot(channel)};
    for (int column = 0; column < columns; ++column) cells.push_back(field(column, channel));
    rows.push_back(row(cells));
  }
  return table(rows);
}

Node SectorPage::field(int column, int channel) {
  return number(firstField + sectorChannels * column + channel, -largestSectorValue, largestSectorValue)
      .with([](QWidget& control) {
        static_cast<CblNumberField&>(control).hideZero();
        control.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
      })
      .bound(
          grid_, [ =, this ](auto& grid) -> auto& { return grid.values[sectorOfColumn(column)][channel]; });
}

void SectorPage::start() {
  scrollToCurrent();
  dialog_.watchItems(*this);
  grid_.watch(dialog_, [this](const SectorGrid&) { showGrid(); });
}

void SectorPage::showGrid() {
  const SectorGrid& grid = grid_.value();
  const int current = choice().current, hue = grid.hueOf(current);
  item<SectorStrip>(dialog_, strip)->setSectors(grid, choice());
  item<SectorWheel>(dialog_, wheel)
      ->setValues(grid.values[current], {hue, zooms[view_.zoom].fullScale, view_.linksChannels});
  for (const int id : {hueBar, saturationBar, lightnessBar}) item<StepBar>(dialog_, id)->setHue(hue);
  for (int column = 0; column < columns; ++column) {
    const int sector = sectorOfColumn(column);
    item<SectorHeader>(dialog_, firstHeader + column)
        ->setSector(grid.hueOf(sector), choice().selected[sector]);
  }
  setDlgItemText(dialog_, zoomText, zooms[view_.zoom].text);
  enableDlgItem(dialog_, zoomOut, view_.zoom > 0);
  enableDlgItem(dialog_, zoomIn, view_.zoom + 1 < std::ssize(zooms));
  setItemCheck(dialog_, linkButton, view_.linksChannels);
  setItemCheck(dialog_, tableButton, showsTable());
}

void SectorPage::scrollToCurrent() {
  SectorChoice& chosen = choice();
  const int sectors = grid_->sectors;
  const bool isShown = (chosen.current - chosen.firstColumn + sectors) % sectors < columns;
  if (!isShown) chosen.firstColumn = (chosen.current - 2 + sectors) % sectors;
}

void SectorPage::onCommand(int id) {
  if (isHeader(id)) return offerPresets(sectorOfColumn(id - firstHeader), id);
  switch (id) {
    case presetButton:
      return offerPresets(choice().current, id);
    case wheel:
      return grid_.change([this](SectorGrid& grid) {
        grid.values[choice().current] = item<SectorWheel>(dialog_, wheel)->values();
      });
    case hueBar:
      return stepSelectedSectors(id, SectorChange::hue);
    case saturationBar:
      return stepSelectedSectors(id, SectorChange::saturation);
    case lightnessBar:
      return stepSelectedSectors(id, SectorChange::lightness);
    case stepUp:
    case stepDown:
      return stepFocusedField(id == stepUp ? 1 : -1);
    case strip:
      choice() = item<SectorStrip>(dialog_, strip)->choice();
      scrollToCurrent();
      break;
    case selectAll:
      choice().selected = (1U << grid_->sectors) - 1;
      break;
    case scrollLeft:
    case scrollRight:
      choice().firstColumn = sectorOfColumn(id == scrollLeft ? grid_->sectors - 1 : 1);
      break;
    case zoomOut:
    case zoomIn:
      view_.zoom = std::clamp(view_.zoom + (id == zoomIn ? 1 : -1), 0, int(zooms.size()) - 1);
      break;
    case linkButton:
      view_.linksChannels = !view_.linksChannels;
      break;
    case tableButton:
      workbench_.editPreferences(
          [this](PreferencesRecord& record) { record.Internal_Show_CM6ETs = !showsTable(); });
      QTimer::singleShot(0, this, [this] { dialog_.resize(dialog_.width(), dialog_.sizeHint().height()); });
      break;
    default:
      if (!isField(id)) return;
      choice().select(sectorOfField(id), false);
      return showGrid();
  }
  grid_.showAll();
}

bool SectorPage::onContextMenu(int id, QPoint place) {
  if (id != strip) return false;
  const auto* sectors = item<SectorStrip>(dialog_, strip);
  const int sector = sectors->sectorAt(sectors->mapFromGlobal(place).x());
  showSectorPresetMenu(dialog_, place, workbench_.appStore(), grid_, sector);
  return true;
}

void SectorPage::offerPresets(int sector, int button) {
  const QWidget& anchor = *dialog_.findItem(button);
  showSectorPresetMenu(dialog_, anchor.mapToGlobal(anchor.rect().bottomLeft()), workbench_.appStore(), grid_,
                       sector);
}

std::optional<Hint> SectorPage::hintOf(int id) const {
  const auto nameOfColumn = [this](int column) { return sectorName(grid_->hueOf(sectorOfColumn(column))); };
  if (isHeader(id)) return Hint{nameOfColumn(id - firstHeader) + ": " + stringText(Text::sectorPresetsHint)};
  if (id >= firstChannel && id < firstChannel + sectorChannels)
    return Hint{sectorName(channelHues[id - firstChannel])};
  if (!isField(id)) return {};
  const int column = (id - firstField) / sectorChannels, channel = (id - firstField) % sectorChannels;
  return Hint{nameOfColumn(column) + " / " + sectorName(channelHues[channel]) + ": " +
              stringText(Text::sectorFieldHint)};
}

void SectorPage::pick(RgbColor color, bool keepsOthers) {
  choice().select(grid_->sectorOfHue(hueOfColor(color)), keepsOthers);
  scrollToCurrent();
  grid_.showAll();
}

void SectorPage::stepSelectedSectors(int bar, SectorChange change) {
  const int step = item<StepBar>(dialog_, bar)->step();
  grid_.change([&](SectorGrid& grid) {
    for (int sector = 0; sector < grid.sectors; ++sector) {
      if (choice().selected[sector]) stepSector(grid.values[sector], grid.hueOf(sector), change, step);
    }
  });
}

void SectorPage::stepFocusedField(int step) {
  const int id = dialog_.findItemId(dialog_.focusWidget());
  if (!isField(id)) return;
  grid_.change([&](SectorGrid& grid) {
    std::int16_t& value = grid.values[sectorOfField(id)][(id - firstField) % sectorChannels];
    value = std::int16_t(std::clamp(value + step, -largestSectorValue, largestSectorValue));
  });
}

void SectorPage::resetSelectedSectors() {
  grid_.change([this](SectorGrid& grid) {
    for (int sector = 0; sector < grid.sectors; ++sector) {
      if (choice().selected[sector]) grid.values[sector] = {};
    }
  });
}

void SectorPage::resetZoom() {
  view_.zoom = SelectiveView().zoom;
  grid_.showAll();
}

/// Going into a field chooses its sector; coming back to the window doesn't. A field keeps the key for
/// selecting everything to itself.
bool SectorPage::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::FocusIn && event->type() != QEvent::KeyPress) return false;
  const int id = dialog_.findItemId(static_cast<QWidget*>(watched));
  if (!isField(id)) return false;
  if (event->type() == QEvent::KeyPress) {
    if (static_cast<QKeyEvent*>(event)->matches(QKeySequence::SelectAll)) onCommand(selectAll);
    return false;
  }
  const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
  if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason) {
    choice().select(sectorOfField(id), reason == Qt::MouseFocusReason && isShiftHeld());
    showGrid();
  }
  return false;
}
