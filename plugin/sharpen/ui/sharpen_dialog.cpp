#include "sharpen/ui/sharpen_dialog.h"

#include <QScreen>

#include "platform/string_table.h"
#include "settings/preferences.h"
#include "sharpen/descreen/descreening.h"
#include "sharpen/filter_settings.h"
#include "sharpen/ui/descreen_controls.h"
#include "sharpen/ui/sharpen_controls.h"
#include "sharpen/ui/sharpen_items.h"
#include "sharpen/ui/sharpen_preset.h"
#include "widgets/controls/frames.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "workbench/detail/detail_view.h"

namespace {

using namespace sharpenItem;

constexpr int sharpenTips = 305, sharpenPosition = 10;
constexpr int sharpeningTopic = 305, descreeningTopic = 306, bothTopic = 307;
constexpr RecordType sizeType{"USMD"};
constexpr double coarsestScreen = 15;

bool isDescreening(const FrameSettings& frame) {
  return isManualDescreening(frame.filterMode);
}
bool removesGrain(const FrameSettings& frame) {
  return frame.filterMode == EblFilterMode::tolx || frame.filterMode == EblFilterMode::tolxAndUnsharpMask;
}
bool hasUnsharpMask(const FrameSettings& frame) {
  return frame.filterMode != EblFilterMode::descreen && frame.filterMode != EblFilterMode::tolx;
}

void switchUnsharpMask(FrameSettings& frame, bool on) {
  frame.filterMode = on ? EblFilterMode::descreenAndUnsharpMask : EblFilterMode::descreen;
  pickFilterMode(frame, frame.filterMode);
}

/// The movies of the filters that are switched on.
Node descreeningHelp(FrameEdit& edit) {
  return row({row({helpButton(help, descreeningTopic)}).shownWhen(edit, std::not_fn(hasUnsharpMask)),
              row({helpButton(helpOnBoth, bothTopic)}).shownWhen(edit, hasUnsharpMask)});
}

struct Captions {
  Text title, before, after;
};

Captions captionsOf(const FrameSettings& frame) {
  if (removesGrain(frame)) return {Text::grainRemoval, Text::grainVisible, Text::grainRemoved};
  if (!isDescreening(frame)) return {Text::sharpening, Text::notSharpened, Text::sharpened};
  if (hasUnsharpMask(frame))
    return {Text::sharpeningAndDescreening, Text::notDescreened, Text::descreenedAndSharpened};
  return {Text::descreening, Text::notDescreened, Text::descreened};
}

FrameSettings withoutFilter(FrameSettings frame) {
  pickFilterMode(frame, EblFilterMode::none);
  return frame;
}

/// Resets only what the frame's filter uses.
FrameSettings withDefaults(FrameSettings frame, const FrameSettings& defaults, const PictureFacts& picture) {
  const auto take = [&](auto... fields) { ((frame.*fields = defaults.*fields), ...); };
  using Frame = FrameSettings;
  if (hasUnsharpMask(frame)) {
    take(&Frame::usmStrength, &Frame::usmThreshold, &Frame::usmOversharpen, &Frame::usmSharpenUpTo,
         &Frame::usmLightEdge, &Frame::usmDarkEdge, &Frame::usmSoftShadows, &Frame::usmRadiusClass);
  }
  if (removesGrain(frame)) take(&Frame::sharpenParamA, &Frame::sharpenParamB, &Frame::sharpenParamC);
  if (isDescreening(frame)) {
    take(&Frame::descreenAdaptation, &Frame::descreenSensitivity, &Frame::descreenKeepEdges,
         &Frame::descreenKeepText);
    chooseScreenFrequency(frame, usualScreenFrequency, picture);
  }
  return frame;
}

}  // namespace

SharpenDialog::SharpenDialog(Workbench& workbench)
    : CorrectionDialog(workbench, {.title = {}, .tips = sharpenTips, .position = sharpenPosition}) {
  setDefaultFrameSettings(defaults_, workbench.preferences(),
                          frameSurroundingsOf(describeDevice(workbench.picture())), false);
  setContent(content());
  detail_ = item<DetailView>(*this, detail);
  edit().watch(*detail_, [this](const FrameSettings& frame) { showFrame(frame); });
  if (!removesGrain(frame())) PresetList::attach(*this, presets, workbench, sharpenPresets(edit()));
  showChangedExpertRows();

  keepWithFrame([&workbench] {
    return [&workbench, was = workbench.preferences().Internal_unsharpPrevMonochrome] {
      if (was == workbench.preferences().Internal_unsharpPrevMonochrome) return;
      workbench.editPreferences(
          [=](PreferencesRecord& options) { options.Internal_unsharpPrevMonochrome = was; });
    };
  });
  if (isDescreening(frame())) {
    connect(detail_, &DetailView::placeChanged, this, [this] {
      if (isItemChecked(*this, detectsScreen)) detectScreen(false);
    });
  }
  detection_.onFailure = [this](const Outcome& outcome) {
    stopDetecting();
    showError(outcome.reason, this);
  };
  restoreSize();
}

Node SharpenDialog::content() {
  Nodes parts{control<DetailView>(detail, &workbench()).stretched()};
  const Node mask = unsharpMaskGroup(edit(), defaults_, workbench().picture().mode.negative);
  if (isDescreening(frame())) {
    parts.insert(
        parts.end(),
        {descreenGroup(edit(), workbench()),
         row({check(alsoSharpens, "Benutze Unschärfemaske").bound(edit(), hasUnsharpMask, switchUnsharpMask),
              space(), descreeningHelp(edit())}),
         mask.shownWhen(edit(), hasUnsharpMask)});
  } else if (removesGrain(frame())) {
    parts.insert(parts.end(), {check(monochrome, "Monochrom"), grainGroup(edit(), defaults_)});
  } else {
    parts.insert(parts.end(),
                 {row({check(monochrome, "Monochrom"), space(), helpButton(help, sharpeningTopic)}), mask});
  }
  parts.push_back(correctionButtons());
  return column(std::move(parts));
}

void SharpenDialog::showFrame(const FrameSettings& frame) {
  const Captions captions = captionsOf(frame);
  setWindowTitle(QString::fromStdString(stringText(captions.title)));
  detail_->setCaptions(stringText(captions.before), stringText(captions.after));
  detail_->compare(withoutFilter(frameBefore()), frame);
  enableDlgItem(*this, resetCommand, withDefaults(frame, defaults_, workbench().picture()) != frame);
  if (isDescreening(frame)) return;
  const bool isMonochrome = workbench().preferences().Internal_unsharpPrevMonochrome;
  setItemCheck(*this, monochrome, isMonochrome);
  detail_->setMonochrome(isMonochrome);
}

void SharpenDialog::showChangedExpertRows() {
  if (removesGrain(frame())) return;
  const auto values = [](const FrameSettings& of) {
    return std::tuple(of.usmOversharpen, of.usmSharpenUpTo, of.usmLightEdge, of.usmDarkEdge,
                      of.usmSoftShadows);
  };
  item<CblSection>(*this, expertSection)->setOpen(values(frame()) != values(defaults_));
}

/// The height depends on the filter, so it follows from the width: the details keep their shape.
void SharpenDialog::restoreSize() {
  Rect stored;
  workbench().appStore().readRecord(sizeType, firstUserRecordId, stored);
  ensurePolished();
  const QSize usual = sizeHint(), room = screen()->availableSize() * 0.95;
  const auto width = std::min<std::int64_t>(std::int64_t(stored.right) - stored.left, room.width());
  const int extra = int(std::max<std::int64_t>(width - usual.width(), 0));
  resize((usual + QSize(extra, extra / 2)).boundedTo(room));
}

void SharpenDialog::hideEvent(QHideEvent* event) {
  CorrectionDialog::hideEvent(event);
  detection_.cancel();
  // Losing the size isn't worth a message.
  workbench().appStore().writeRecord(sizeType, firstUserRecordId,
                                     Rect{x(), y(), x() + width(), y() + height()}, {});
}

/// While the detail moves, a place without a screen keeps the frequency of the last one.
void SharpenDialog::detectScreen(bool tellsFailure) {
  detection_.start(screenDetectionAt(detail_->place(), workbench()), [=, this](std::optional<double> found) {
    if (found && *found >= coarsestScreen) {
      edit().change([&](FrameSettings& frame) {
        chooseScreenFrequency(frame, int(std::lround(*found)), workbench().picture());
      });
    } else if (tellsFailure) {
      stopDetecting();
      showError(Text::screenNotDetected, this);
    }
  });
}

void SharpenDialog::stopDetecting() {
  detection_.cancel();
  if (isDescreening(frame())) setItemCheck(*this, detectsScreen, false);
}

void SharpenDialog::reset() {
  // The button is about to be disabled, and would leave the Enter key to Cancel.
  findItem(okCommand)->setFocus();
  stopDetecting();
  edit().set(withDefaults(frame(), defaults_, workbench().picture()));
}

void SharpenDialog::onCommand(int id) {
  if (id == detectsScreen && isItemChecked(*this, id)) {
    detectScreen(true);
  } else if (id == detectsScreen || id == screenList || id == screenNumber || id == alsoSharpens) {
    stopDetecting();
  } else if (id == presets) {
    // The list applies its preset after this.
    QMetaObject::invokeMethod(
        this, [this] { showChangedExpertRows(); }, Qt::QueuedConnection);
  } else if (id == monochrome) {
    noteUndo();
    workbench().editPreferences([&](PreferencesRecord& options) {
      options.Internal_unsharpPrevMonochrome = isItemChecked(*this, id);
    });
  } else if (id == screenUnit) {
    workbench().editPreferences([](PreferencesRecord& options) {
      MeasureUnit& unit = options.General_Measure_Units;
      unit = unit == MeasureUnit::inch ? MeasureUnit::centimeter : MeasureUnit::inch;
    });
  }
  CorrectionDialog::onCommand(id);
}
