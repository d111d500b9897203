#include "pipeline/preview/frame_automatic.h"

#include <algorithm>

#include "pipeline/preview/frame_look.h"

namespace {

/// The uncorrected picture of just the frame, from samples that fill the preview's area at any size.
PreviewPictures uncorrectedFrame(const RunOrder& order, const Image<std::uint16_t>& samples,
                                 PreviewGeometry geometry) {
  geometry.area = {0, 0, samples.width(), samples.rows()};
  const FramePlace place(order.frame, geometry);
  if (place.isEmpty()) return {};
  Image<std::uint16_t> part(rectHeight(place.rect), rectWidth(place.rect), 3);
  for (int y = 0; y < part.rows(); ++y) {
    for (int channel = 0; channel < 3; ++channel) {
      const auto row = samples.view().plane(place.rect.top + y, channel);
      std::ranges::copy(row.subspan(place.rect.left, part.width()), part.view().plane(y, channel).begin());
    }
  }
  const RunOrder plain = uncorrectedOrder(order);
  const auto bitmap = std::make_shared<Bitmap>(part.width(), part.rows(), 32);
  if (bitmap->isEmpty()) return {};
  BandRoom room;
  Progress progress;
  FrameLook(plain, std::make_shared<const InputPicture>(plain, part))
      .paint(FramePlace(bitmap->bounds()), *bitmap, room, progress);

  PreviewPictures pictures;
  pictures.geometry.area = bitmap->bounds();
  pictures.geometry.shown = previewRectToImageRect(place.rect, geometry, Oriented::no);
  pictures.uncorrected = bitmap;
  return pictures;
}

}  // namespace

FrameSettings applyImageAutomatic(RunOrder order, const PreviewPictures& pictures,
                                  const UserMotifs& userMotifs, const AutomaticCall& call) {
  if (!pictures.source) return order.frame;
  const bool isNegative = order.image.mode.negative;
  const bool takesLarge = order.preferences.Auto_Use_DPV && pictures.largeSource;
  const PreviewPictures measured =
      pictures.uncorrected && !isNegative && !takesLarge
          ? pictures
          : uncorrectedFrame(order, takesLarge ? *pictures.largeSource : *pictures.source, pictures.geometry);
  runImageAutomatic(order.frame, measured,
                    {order.preferences, pictureFactsOf(order.image, order.preferences), userMotifs,
                     GreyConversion(order.records.greyConversion), call});
  return order.frame;
}
