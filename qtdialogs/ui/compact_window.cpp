#include "qtdialogs/ui/compact_window.h"

#include <QAbstractSlider>
#include <QCloseEvent>
#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/string_table.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int compactWindowTips = 1593;
constexpr int ownModeEntry = 1, standardModeEntry = 2;

bool hasZoomRange(const MarldSettingsBlock& settings) {
  return settings.zoomMin > 0 && settings.zoomMax > 0 && settings.zoomSteps >= 2;
}

/// Each step of the slider multiplies the scale by the same factor.
int zoomPositionOf(const MarldSettingsBlock& settings) {
  if (!hasZoomRange(settings) || !(settings.zoomScale > 0) || settings.zoomMin == settings.zoomMax) return 0;
  const double share =
      std::log(settings.zoomScale / settings.zoomMin) / std::log(settings.zoomMax / settings.zoomMin);
  return int(std::lround(std::clamp(share, 0.0, 1.0) * (settings.zoomSteps - 1)));
}

}  // namespace

Node marld::describe() {
  const auto sizeRow = [](const std::string& name, Item value, Item unit) {
    return row({label(name), label(value), unitButton(unit, "inch"), space()});
  };
  return column(
      {row({picture(0, "program", 48), headline(productName), space()}),
       row({label(stringText(Text::compactUserMode)), combo(userMode)}), separator(),
       row({label(stringText(Text::compactImageMode)), combo(imageMode)}),
       row({label(stringText(Text::compactFilter)), combo(filter)}),
       row({label(stringText(Text::compactQuality)), combo(quality)}),
       group(stringText(Text::libraryOutputGroup),
             {row({label(stringText(Text::compactZoom)), slider(zoom, 0, 0), label(zoomValue).atLeast(40)}),
              sizeRow(stringText(Text::compactWidth), outputWidth, widthUnit),
              sizeRow(stringText(Text::compactHeight), outputHeight, heightUnit)}),
       row({button(prescan, stringText(Text::compactPrescan)),
            button(process, stringText(Text::compactProcess)),
            button(quit, stringText(Text::compactQuit))})});
}

marld::marld(const MarldSettingsBlock& settings) : CblDialog(settings.owner, "Brightlane", describe()) {
  setAttribute(Qt::WA_QuitOnClose, false);
  registerDialogToolTips(*this, compactWindowTips);
  initialise(settings);
  send({BridgeEvent::created});
}

void marld::initialise(const MarldSettingsBlock& settings) {
  settings_ = settings;
  if (!settings_.title.empty()) setWindowTitle(QString::fromStdString(settings_.title));
  for (const auto& [id, text] : {std::pair(prescan, settings_.prescanText),
                                 {process, settings_.processText},
                                 {quit, settings_.quitText}}) {
    if (!text.empty()) setDlgItemText(*this, id, text);
  }
  showUserMode();
  showTable(filter, settings_.filterTable);
  showTable(quality, settings_.qualityTable);
  showTable(imageMode, settings_.imageModeTable);
  showZoom();
  showSize();
  send({BridgeEvent::initialised});
}

void marld::take(const MarldMessage& message) {
  switch (message.code) {
    case MarldSignal::close:
      return hide();
    case MarldSignal::activate:
      raise();
      return activateWindow();
    case MarldSignal::deactivate:
      return;
    case MarldSignal::outputWidth:
      settings_.outputWidth = message.payloadAs<double>();
      return showSize();
    case MarldSignal::outputHeight:
      settings_.outputHeight = message.payloadAs<double>();
      return showSize();
    case MarldSignal::rotation:
      settings_.rotation = message.payloadAs<std::int16_t>();
      return showSize();
    case MarldSignal::prescanText:
      return setDlgItemText(*this, prescan, message.payloadAs<std::string>());
    case MarldSignal::quitText:
      return setDlgItemText(*this, quit, message.payloadAs<std::string>());
    case MarldSignal::settings:
      if (const auto* block = message.payloadAs<const MarldSettingsBlock*>()) initialise(*block);
      return;
    case MarldSignal::scale:
      settings_.zoomScale = message.payloadAs<double>();
      return showSize();
    case MarldSignal::prescanStarted:
    case MarldSignal::prescanEnded:
      return showPrescanRunning(message.code == MarldSignal::prescanStarted);
  }
}

void marld::onCommand(int id) {
  switch (id) {
    case process:
      return send({BridgeEvent::process});
    case prescan:
      return send({BridgeEvent::prescan});
    case quit:
      return send({BridgeEvent::quit});
    case userMode:
      if (comboGetSelection(*this, userMode) != standardModeEntry) return;
      send({BridgeEvent::standardMode});
      return hide();
    case filter:
    case quality:
    case imageMode:
      return sendChoice(Item(id));
    case zoom:
      return moveZoom();
    case widthUnit:
    case heightUnit:
      return switchUnit();
    case closeWindowCommand:
      close();
      return;
    case cancelCommand:
      // Escape is pressed too easily to end the caller.
      if (settings_.callback) return;
      [[fallthrough]];
    default:
      CblDialog::onCommand(id);
  }
}

/// The caller ends with this window, and closes it when it does.
void marld::closeEvent(QCloseEvent* event) {
  if (!settings_.callback) return CblDialog::closeEvent(event);
  event->ignore();
  send({BridgeEvent::quit});
}

void marld::changeEvent(QEvent* event) {
  CblDialog::changeEvent(event);
  if (event->type() == QEvent::ActivationChange)
    send({isActiveWindow() ? BridgeEvent::activated : BridgeEvent::deactivated});
}

void marld::showUserMode() {
  const std::string name = settings_.mode == MarldUserMode::ostrel ? "Ostrel" : "Basic";
  setDlgItemText(*this, productName, "Brightlane " + name);
  comboClear(*this, userMode);
  comboAddString(*this, userMode, name);
  comboAddString(*this, userMode, stringText(Text::compactStandardMode));
  comboSetSelection(*this, userMode, ownModeEntry);
}

void marld::showTable(Item box, const MarldItemTable& choices) {
  comboClear(*this, box);
  showRow(*this, box, !choices.entries.empty());
  const std::size_t count = std::min(choices.entries.size(), MarldItemTable::mostEntries);
  for (const MarldItemEntry& entry : std::span(choices.entries).first(count)) {
    const int index = comboAddString(*this, box, entry.text, entry.code);
    if (index == 1 || entry.code == choices.currentCode) comboSetSelection(*this, box, index);
  }
}

void marld::showZoom() {
  showRow(*this, zoom, settings_.zoomEnabled);
  item<QAbstractSlider>(*this, zoom)->setRange(0, std::max(settings_.zoomSteps, 1) - 1);
  setSliderPos(*this, zoom, zoomPositionOf(settings_));
}

void marld::showSize() {
  constexpr double secondUnitsPerFirst = 2.54;
  const int unit = settings_.unitIndex;
  if ((unit == 0 || unit == 1) && !settings_.unitNames[unit].empty()) {
    for (const Item id : {widthUnit, heightUnit}) setDlgItemText(*this, id, settings_.unitNames[unit]);
  }
  const double factor = settings_.zoomScale / 100 * (unit == 1 ? secondUnitsPerFirst : 1);
  const bool isTurned = settings_.rotation % 2 == 1;
  setDlgItemFloat(*this, isTurned ? outputHeight : outputWidth, factor * settings_.outputWidth, 1);
  setDlgItemFloat(*this, isTurned ? outputWidth : outputHeight, factor * settings_.outputHeight, 1);
  setDlgItemText(*this, zoomValue, std::to_string(std::lround(settings_.zoomScale)) + " %");
}

void marld::showPrescanRunning(bool isRunning) {
  for (const Item id : {prescan, process, imageMode, filter, quality, zoom, widthUnit, heightUnit, userMode})
    enableDlgItem(*this, id, !isRunning);
}

void marld::sendChoice(Item box) {
  send({BridgeEvent(comboGetItemData(*this, box, comboGetSelection(*this, box)))});
}

void marld::moveZoom() {
  if (!hasZoomRange(settings_)) return;
  settings_.zoomScale =
      settings_.zoomMin * std::pow(settings_.zoomMax / settings_.zoomMin, getSliderFraction(*this, zoom));
  showSize();
  send({BridgeEvent::scale, settings_.zoomScale});
}

void marld::switchUnit() {
  settings_.unitIndex = (settings_.unitIndex + 1) % 2;
  if (settings_.unitIndex == 0) send({BridgeEvent::firstUnit});
  if (settings_.unitIndex == 1) send({BridgeEvent::secondUnit});
  showSize();
}

void marld::send(const BridgeCallbackMessage& message) const {
  if (settings_.callback) settings_.callback(message);
}
