#pragma once

#include <gtest/gtest.h>

#include <QRect>
#include <vector>

#include "platform/files/temporary_file.h"
#include "settings/frames/frame_defaults.h"
#include "settings/preferences.h"
#include "workbench/workbench.h"

/// For tests of correction dialogs: a workbench without a window. Its picture has 400 x 300 pixels at 100
/// ppi, is its own preview, and isn't corrected. A test sets and reads the members as it likes.
class TestWorkbench : public Workbench {
 public:
  TestWorkbench() {
    appStore_.open(appFile_.path());
    deviceStore_.open(deviceFile_.path());
    setDefaultFrameSettings(frameList.emplace_back(), {.imageWidth = 4, .imageHeight = 3}, true);
    drawPicture([](int x, int y) {
      return RgbColor{std::uint8_t(40 + x * 2 / 5), std::uint8_t(40 + y / 2), std::uint8_t(200 - x * 2 / 5)};
    });
  }

  void drawPicture(const std::function<RgbColor(int x, int y)>& colorAt) {
    Bitmap bitmap(facts.width, facts.height, 32);
    Image<std::uint16_t> source(facts.height, facts.width, 3);
    for (int y = 0; y < facts.height; ++y) {
      for (int x = 0; x < facts.width; ++x) {
        const RgbColor color = colorAt(x, y);
        const std::uint8_t samples[] = {color.red, color.green, color.blue};
        for (int channel = 0; channel < 3; ++channel) {
          bitmap.pixel(x, y)[channel] = samples[channel];
          source.view().plane(y, channel)[std::size_t(x)] = std::uint16_t(samples[channel] * 257);
        }
      }
    }
    pictures.geometry.area = bitmap.bounds();
    pictures.geometry.shown = {0, 0, facts.widthInches, facts.heightInches};
    pictures.source = std::make_shared<Image<std::uint16_t>>(std::move(source));
    pictures.uncorrected = pictures.corrected = std::make_shared<Bitmap>(std::move(bitmap));
    emit previewChanged();
  }

  /// Presses at the first point, moves over the others and lets go, with the newest tool.
  void dragOnPreview(const std::vector<QPointF>& points, Qt::KeyboardModifiers modifiers = {}) {
    ASSERT_FALSE(tools.empty());
    PreviewTool* tool = tools.back();
    const auto at = [&](QPointF point) { return PreviewPointer{point, 1, Qt::LeftButton, modifiers}; };
    const auto isInUse = [&] { return std::ranges::count(tools, tool) != 0; };
    tool->press(at(points.front()));
    for (std::size_t i = 1; i < points.size() && isInUse(); ++i) tool->drag(at(points[i]));
    if (isInUse()) tool->release(at(points.back()));
  }

  QWidget* window() const override { return nullptr; }
  QRect dialogPlace() const override { return {400, 20, 320, 500}; }
  const PictureFacts& picture() const override { return facts; }
  const FrameList& frames() const override { return frameList; }
  void changeFrame(const FrameSettings& changed, Refresh refresh) override {
    frameList.front() = changed;
    lastRefresh = refresh;
    emit frameChanged();
  }
  void replaceFrames(FrameList changed) override {
    frameList = std::move(changed);
    emit frameChanged();
  }
  const PreferencesRecord& preferences() const override { return options; }
  void changePreferences(const PreferencesRecord& changed) override {
    options = changed;
    emit preferencesChanged();
  }
  TaggedRecordFile& appStore() override { return appStore_; }
  TaggedRecordFile& deviceStore() override { return deviceStore_; }
  void reloadRecords() override { ++reloads; }
  const PreviewPictures& preview() const override { return pictures; }
  std::optional<ColorReading> readColor(Point at) const override {
    if (at.x < 0 || at.y < 0 || at.x >= facts.width || at.y >= facts.height) return {};
    return ColorReading{pictures.uncorrected->color(at.x, at.y), pictures.corrected->color(at.x, at.y)};
  }
  QImage toScreen(const Bitmap& bitmap) const override {
    const Bitmap rgb = convertBitmapDepth(bitmap, 24);
    return QImage(rgb.data(), rgb.width(), rgb.height(), rgb.rowBytes(), QImage::Format_RGB888).copy();
  }
  Road road() const override {
    return
        [source = pictures.source](const FrameSettings& wanted, Progress&) { return cutOut(source, wanted); };
  }
  ToolScope useTool(PreviewTool& tool) override {
    tools.push_back(&tool);
    return ToolScope([this, &tool] { std::erase(tools, &tool); });
  }
  void repaintTools() override {}

  PictureFacts facts{.path = "Bild.tif",
                     .width = 400,
                     .height = 300,
                     .widthInches = 4,
                     .heightInches = 3,
                     .resolution = 100,
                     .mode = {}};
  FrameList frameList;
  PreferencesRecord options;
  PreviewPictures pictures;
  std::vector<PreviewTool*> tools;
  Refresh lastRefresh = Refresh::settled;
  int reloads = 0;

 private:
  /// The frame's pixels as they are, in its depth.
  static Rows cutOut(std::shared_ptr<const Image<std::uint16_t>> source, const FrameSettings& wanted) {
    const auto pixels = [](double inches, int least, int most) {
      return std::clamp(int(std::lround(inches * 100)), least, most);
    };
    const int left = pixels(wanted.scanLeft, 0, source->width() - 1);
    const int top = pixels(wanted.scanTop, 0, source->rows() - 1);
    const RowFormat format{pixels(wanted.scanWidth, 1, source->width() - left),
                           pixels(wanted.scanHeight, 1, source->rows() - top),
                           PixelColor::rgb,
                           wanted.bitDepth == 16 ? 16 : 8,
                           100,
                           100};
    return makeRows(format, [=]<class Sample>(ImageView<Sample> band, int firstRow) {
      for (int y = 0; y < band.rows; ++y) {
        for (int channel = 0; channel < 3; ++channel) {
          const auto row = source->view().plane(top + firstRow + y, channel).subspan(left, band.width);
          std::ranges::transform(row, band.plane(y, channel).begin(), [](std::uint16_t sample) {
            return Sample(sample >> (16 - 8 * sizeof(Sample)));
          });
        }
      }
    });
  }

  TemporaryFile appFile_{"application.prf"}, deviceFile_{"picture.prf"};
  TaggedRecordFile appStore_, deviceStore_;
};
