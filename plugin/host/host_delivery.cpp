#include "host/host_delivery.h"

#include <cstring>
#include <utility>

#include "imaging/scratch_picture.h"
#include "pipeline/image_run.h"
#include "pipeline/source/read_ahead.h"
#include "pipeline/steps/band_steps.h"
#include "platform/record_text.h"
#include "platform/string_table.h"
#include "session/ui/run_progress.h"
#include "settings/frames/output_size.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/program_windows.h"

namespace {

RowFormat checkedFormat(const RunOrder& order) {
  const SizeProblem problem = checkOutputSize(order.frame, order.image.device);
  if (problem != SizeProblem::none) throw WorkFailed(stringText(textOf(problem)));
  return describeDelivery(order).format;
}

/// Hosts don't know the class that some film scanners give their input profiles.
void makeInputClassKnown(std::span<std::byte> profile) {
  constexpr std::size_t classOffset = 12, classSize = 4;
  if (profile.size() < classOffset + classSize) return;
  if (std::memcmp(&profile[classOffset], "nkpf", classSize) == 0)
    std::memcpy(&profile[classOffset], "scnr", classSize);
}

}  // namespace

HostDelivery::HostDelivery(RunOrder order, const HostFacts& host, int item, int itemCount)
    : order_(std::move(order)),
      image_(checkedFormat(order_), host.isHostPPUB()),
      item_(item),
      itemCount_(itemCount) {}

void HostDelivery::announce(AcquireRecord& record) const {
  image_.prepareHostImageRecord(record, order_.frame.hasName ? textFromField(order_.frame.name) : "");
}

std::string HostDelivery::describeCount() const {
  return "Von " + std::to_string(itemCount_) + " Bildern " + (item_ == 1 ? "wurde " : "wurden ") +
         std::to_string(item_) + " übergeben.";
}

Outcome HostDelivery::proceed(AcquireRecord& record) {
  record.data = nullptr;
  if (isBroken_) return Outcome::cancelled();
  if (nextRow_ == image_.format().height) return {};
  Outcome outcome = attempt([&] { record.advanceState ? deliverAll(record) : deliverNext(record); });
  isBroken_ = !outcome.isDone();
  if (isBroken_ || record.advanceState) record.data = nullptr;
  return outcome;
}

void HostDelivery::run(const std::function<void(RowSource&)>& take) const {
  const RowFormat& format = image_.format();
  const ProgressLevel::Options level{.message = stringText(Text::processing),
                                     .prefix = colorModeName(format)};
  runWithProgress(getOwnerWindow(), level, [&](Progress& progress) {
    const Rows rows =
        readAhead(prepareImageRun(order_, progress, pictureInProgressWindow()), format.bandRows());
    while (rows->rowsLeft() > 0) {
      if (progress.update(rows->nextRow(), format.height, item_, itemCount_)) throw WorkCancelled();
      take(*rows);
    }
  });
}

void HostDelivery::deliverAll(AcquireRecord& record) {
  run([&](RowSource& rows) {
    const std::int16_t answer = askOnInterface([&, block = image_.readBlock(rows)]() mutable {
      image_.presentBlock(record, block, std::exchange(nextRow_, rows.nextRow()));
      return record.advanceState();
    });
    // The host knows why.
    if (answer != acquireDone) throw WorkCancelled();
  });
}

void HostDelivery::deliverNext(AcquireRecord& record) {
  if (!spool_) spool_ = spoolAllRows();
  block_ = image_.readBlock(*spool_);
  image_.presentBlock(record, block_, std::exchange(nextRow_, spool_->nextRow()));
}

Rows HostDelivery::spoolAllRows() const {
  const RowFormat& format = image_.format();
  const auto picture = std::make_shared<ScratchPicture>(format, order_.settings.scratchFolder);
  withSampleType(format, [&]<class Sample>(Sample) {
    Image<Sample> buffer;
    run([&](RowSource& rows) {
      const int firstRow = rows.nextRow();
      picture->write(firstRow, readInto(buffer, rows, std::min(format.bandRows(), rows.rowsLeft())));
    });
  });
  return rowsOfScratchPicture(picture);
}

void HostDelivery::handOverProfile(AcquireRecord& record) const {
  if (!record.canUseICCProfiles || !record.handleProcs) return;
  record.iCCprofileData = nullptr;
  record.iCCprofileSize = 0;
  if (isBroken_ || image_.format().color == PixelColor::lineArt) return;
  std::vector<std::byte> profile = profileToEmbed(order_);
  if (profile.empty()) return;
  makeInputClassKnown(profile);

  const HandleProcs& handles = *record.handleProcs;
  const HostHandle handle = handles.newProc(std::int32_t(profile.size()));
  if (!handle) return;
  void* bytes = handles.lockProc(handle, 1);
  if (!bytes) return handles.disposeProc(handle);
  std::memcpy(bytes, profile.data(), profile.size());
  handles.unlockProc(handle);
  record.iCCprofileData = handle;
  record.iCCprofileSize = std::int32_t(profile.size());
}
