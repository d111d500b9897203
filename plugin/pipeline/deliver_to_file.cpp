#include "pipeline/deliver_to_file.h"

#include "pipeline/infrared_channel.h"
#include "pipeline/source_paths.h"
#include "settings/output_size.h"

namespace {

OutputMetadata metadataOf(const RunOrder& order, const FileTarget& target, Progress& progress) {
  OutputMetadata metadata = readSourceMetadata(order.image.path);
  metadata.sourceResources = resourcesForFrame(metadata.sourceResources, order);
  metadata.profile = profileToEmbed(order);
  if (!target.iptc.empty()) metadata.iptc = target.iptc;
  metadata.gamma = describeDelivery(order).gamma;
  metadata.scanResolution = frameGeometry(order.frame, order.image.device).xScale;
  metadata.modelNumber = order.image.info.scan.modelNumber;
  metadata.isRawOutput = isUnprocessed(order.frame);
  if (order.frame.keepInfrared && order.image.device.hasInfrared)
    metadata.infrared = [&order, &progress] { return prepareInfraredRun(order, progress); };
  return metadata;
}

}  // namespace

Outcome deliverToFile(const RunOrder& order, const FileTarget& target, Progress& progress,
                      const ProgressPicture& picture) {
  Rows rows;
  OutputMetadata metadata;
  const Outcome prepared = attempt([&] {
    metadata = metadataOf(order, target, progress);
    rows = prepareImageRun(order, progress, picture);
  });
  if (!prepared.isDone()) return prepared;
  return runImageWriter(target.type, *rows, metadata, target.options, target.path, progress);
}
