#include "host/selectors.h"

#include <QApplication>

#include "host/start_step.h"
#include "host/wiring/internet.h"
#include "session/frame_job.h"
#include "session/ui/about.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"

namespace {

/// Outside `start` no session has the stores.
struct JobStores {
  JobStores() {
    app.open(appStorePath());
    const std::string storeName = loadCurrentSource(app).storeName;
    if (!storeName.empty()) device.open(deviceStorePath(storeName));
  }
  void endJob() {
    clearFrameJob(device);
    clearBatchFlag(app);
  }

  TaggedRecordFile app, device;
};

void endBatch(const HostDelivery& last) {
  JobStores stores;
  stores.endJob();
  if (last.isBroken()) return;
  if (!last.isLastOfJob()) {
    showAlertDialog(nullptr, AlertIcon::stop, last.describeCount(),
                    "Der Stapel kann nicht fortgesetzt werden, weil sich die Einstellungen nicht speichern "
                    "lassen.");
    return;
  }
  bool playsSound = loadBatchEndSound(stores.app);
  if (playsSound) QApplication::beep();
  showBatchEndNotice(nullptr, playsSound);
  saveBatchEndSound(stores.app, playsSound);
}

void handleAcquirePrepare() {
  Acquisition& state = acquisition();
  if (!hostFactsOf(*state.record).isDirectHost()) showSplash();
  state.isPrepared = true;
  state.record->maxData /= 2;
}

void handleAcquireContinue() {
  Acquisition& state = acquisition();
  state.record->data = nullptr;
  const Outcome outcome = state.delivery ? state.delivery->proceed(*state.record) : Outcome::cancelled();
  if (outcome.hasFailed()) showError(outcome.reason);
  if (!outcome.isDone()) state.result = acquireStopped;
}

void handleAcquireFinish() {
  Acquisition& state = acquisition();
  AcquireRecord& record = *state.record;
  record.data = nullptr;
  state.isPrepared = false;
  if (!state.delivery) return;
  state.delivery->handOverProfile(record);
  if (record.acquireAgain) return;
  if (state.deliversBatch) endBatch(*state.delivery);
  record.acquireAgain = state.reopens;
}

/// The host stops although it was asked for another round.
void handleAcquireFinalize() {
  closeSplash();
  if (acquisition().record->acquireAgain) JobStores().endJob();
}

void endPluginSession() {
  acquisition().delivery.reset();
  acquisition().session.reset();
  setNoticeRecords({});
}

}  // namespace

SelectorHandlers acquireHandlers(MainWindowSlot runMainWindow) {
  return {.about = [] { showAbout(nullptr, false, internetCommands()); },
          .prepare = handleAcquirePrepare,
          .start = [runMainWindow = std::move(runMainWindow)] { handleAcquireStart(runMainWindow); },
          .proceed = handleAcquireContinue,
          .finish = handleAcquireFinish,
          .finalize = handleAcquireFinalize,
          .endSession = endPluginSession};
}
