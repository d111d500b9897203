#include <cstdint>
#include <cstring>

#include "colormanagement/profiles/standard_profiles.h"
#include "film/factory_films.h"
#include "imagefiles/output/image_writer.h"
#include "pipeline/image_run.h"
#include "platform/files/temporary_file.h"
#include "platform/outcome.h"
#include "settings/frames/frame_check.h"

namespace {

/// A small picture whose frame names records of every kind.
RunOrder makeOrder() {
  std::vector<std::uint8_t> samples;
  for (int i = 0; i < 24 * 16 * 3; ++i) samples.push_back(std::uint8_t(i * i));
  static const TemporaryFile file("picture.tif");
  Progress progress;
  const Rows rows = rowsOfImage(ImageView<const std::uint8_t>(samples.data(), 16, 24, 3), PixelColor::rgb);
  (void)runImageWriter(EblSaveType::tiff, *rows, {}, {}, file.path(), progress);

  RunOrder order;
  order.settings.colors.workingProfile = standardProfilePath(StandardProfile::sRgb);
  order.image = openSourceImage(file.path(), order.settings);
  setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
  const StoredMask mask{{0, 0, 24, 16}, Region({4, 4, 12, 9})};
  order.records.masks["mask"] = order.records.redEyeMasks["mask"] = mask;
  order.records.cloneStrokes[firstUserRecordId] = {
      {0, 0, 0.3, 0.2}, {0, 0, 0.3, 0.2}, 1200, {}, {}, {{90, 90, {}, false, {{{9, 9}, {70, 70}}}}}};
  order.frame.cloneRecordId = firstUserRecordId;
  for (ColorLayer& layer : order.frame.colorLayers.layers) std::strcpy(layer.maskName, "mask");
  for (const FactoryFilm& film : factoryFilms()) order.records.films[{"", film.id}] = film.curves;
  return order;
}

}  // namespace

/// Every four bytes change two neighbours in a frame. Once it is repaired, nothing else may doubt it.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const RunOrder good = makeOrder();
  RunOrder order = good;
  order.image.mode.negative = size % 4 == 1;
  for (; size >= 4; data += 4, size -= 4) {
    const std::size_t place = std::size_t(data[0] << 8 | data[1]) % (sizeof order.frame - 1);
    std::memcpy(reinterpret_cast<std::byte*>(&order.frame) + place, data + 2, 2);
  }
  repairFrame(order.frame);
  (void)attempt([&] {
    constexpr std::int64_t mostPixels = 100'000;
    const RowFormat format = describeDelivery(order).format;
    if (std::int64_t(format.width) * format.height > mostPixels) return;
    Progress progress;
    const Rows rows = prepareImageRun(order, progress);
    forEachBand(*rows, [](auto, int) {});
  });
  return 0;
}
