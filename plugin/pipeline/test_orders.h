#pragma once

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "pipeline/image_run.h"
#include "platform/files/test_files.h"

/// The base of tests that send pictures down the road.
class RoadTest : public FolderTest {
 protected:
  static constexpr int resolution = 100;

  /// Line-planar; `sample(x, y, channel)` gives each value.
  template <class Sample, class Value>
  static Image<Sample> paint(int width, int height, int channels, Value sample) {
    Image<Sample> image(height, width, channels);
    for (int y = 0; y < height; ++y) {
      for (int i = 0; i < width * channels; ++i)
        image.view().row(y)[std::size_t(i)] = Sample(sample(i % width, y, i / width));
    }
    return image;
  }

  /// No two neighbours are alike.
  template <class Sample>
  static Image<Sample> noise(int width, int height, int channels = 3) {
    return paint<Sample>(width, height, channels, [](int x, int y, int channel) {
      const unsigned seed = unsigned(x * 7919 + y * 104729 + channel * 31) * 2654435761U;
      return (seed ^ seed >> 15) * 2246822519U >> 12;
    });
  }

  /// Writes the picture as a TIFF file, and asks for all of it as it is.
  template <class Sample>
  RunOrder orderFor(const Image<Sample>& image, std::string_view name = "source.tif",
                    int perInch = resolution) {
    const auto color = image.channels() == 3 ? PixelColor::rgb : PixelColor::grey;
    const Rows rows = rowsOfImage(image.view(), color, perInch);
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rows, {}, {}, at(name), progress_).isDone());
    RunOrder order;
    order.settings.colors.workingProfile = standardProfilePath(StandardProfile::sRgb);
    order.image = openSourceImage(at(name), order.settings);
    setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
    order.frame.bitDepth = sizeof(Sample) * 8;
    return order;
  }

  /// All rows, taken in bands; they are checked against what was announced.
  template <class Sample>
  Image<Sample> run(const RunOrder& order, int bandRows = 50) {
    const Rows rows = prepareImageRun(order, progress_);
    const RowFormat format = rows->format();
    EXPECT_EQ(format, describeDelivery(order).format);
    Image<Sample> image(format.height, format.width, format.channels());
    while (rows->rowsLeft() > 0)
      rows->read(image.view().band(rows->nextRow(), std::min(bandRows, rows->rowsLeft())));
    return image;
  }

  template <class Sample>
  static int sampleAt(const Image<Sample>& image, int x, int y, int channel = 0) {
    return image.view().plane(y, channel)[std::size_t(x)];
  }

  Progress progress_;
};
