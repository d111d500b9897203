// The launcher's host loop and the plug-in together; a function stands in for the user at the main window.

#include <gmock/gmock.h>
#include <tiffio.h>

#include <QLabel>
#include <QProgressBar>

#include "host/selectors.h"
#include "host/wiring/main_window.h"
#include "launcher/acquire_host.h"
#include "launcher/module_file.h"
#include "mainwindow/command_ids.h"
#include "pipeline/deliver_to_file.h"
#include "platform/files/folders.h"
#include "session/frame_job.h"
#include "session/test_session.h"
#include "widgets/dialog_driver.h"

namespace {

using testing::HasSubstr;
using Bytes = std::vector<std::uint8_t>;

struct TiffPicture {
  std::uint32_t width = 0, height = 0;
  std::uint16_t bits = 0, photometric = 0;
  Bytes rows;
};

TiffPicture readTiff(const std::string& path) {
  TiffPicture picture;
  TIFFSetWarningHandler(nullptr);
  const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(TIFFOpen(path.c_str(), "r"), TIFFClose);
  if (!tiff) return picture;
  TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &picture.width);
  TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &picture.height);
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_BITSPERSAMPLE, &picture.bits);
  TIFFGetField(tiff.get(), TIFFTAG_PHOTOMETRIC, &picture.photometric);
  const auto rowBytes = std::size_t(TIFFScanlineSize(tiff.get()));
  picture.rows.resize(rowBytes * picture.height);
  for (std::uint32_t y = 0; y < picture.height; ++y)
    TIFFReadScanline(tiff.get(), &picture.rows[y * rowBytes], y);
  return picture;
}

/// The launcher writes a* and b* one step higher than they are.
template <class Sample>
void lowerChroma(Bytes& rows) {
  const std::span samples(reinterpret_cast<Sample*>(rows.data()), rows.size() / sizeof(Sample));
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = Sample(samples[i] - (i % 3 != 0));
}

/// An image editor, which takes the blocks at once and wants the profile.
struct Editor {
  static inline Editor* current = nullptr;

  explicit Editor(std::uint32_t signature) {
    current = this;
    record.hostSig = signature;
    record.canUseICCProfiles = 1;
    record.handleProcs = &handles;
    record.advanceState = takeBlock;
  }
  ~Editor() { std::free(data); }  // NOLINT(cppcoreguidelines-no-malloc)

  std::int16_t call(AcquireSelector selector) {
    std::int16_t result = -1;
    handleHostCall(std::int16_t(selector), &record, &data, &result);
    return result;
  }

  /// One round.
  Bytes acquire() {
    rows.clear();
    EXPECT_EQ(call(AcquireSelector::start), acquireDone);
    EXPECT_EQ(call(AcquireSelector::proceed), acquireDone);
    EXPECT_EQ(call(AcquireSelector::finish), acquireDone);
    return rows;
  }

  static std::int16_t takeBlock() {
    const AcquireRecord& block = current->record;
    EXPECT_EQ(std::size_t(block.theRect.top) * std::size_t(block.rowBytes), current->rows.size());
    const auto* bytes = static_cast<const std::uint8_t*>(block.data);
    current->rows.insert(current->rows.end(), bytes, bytes + block.rowBytes * shortRectHeight(block.theRect));
    return current->answer;
  }

  AcquireRecord record{};
  void* data = nullptr;
  Bytes rows, profile;
  std::int16_t answer = 0;
  HandleProcs handles{[](std::int32_t size) {
                        current->profile.resize(std::size_t(size));
                        return HostHandle(&current->profile);
                      },
                      [](HostHandle) {},
                      [](HostHandle, std::uint8_t) -> void* { return current->profile.data(); },
                      [](HostHandle) {}};
};

/// What an editor gets of an order, with `advanceState` or block after block.
Bytes blocksOf(const RunOrder& order, bool advances) {
  Editor editor(host_signature::imageEditor);
  if (!advances) editor.record.advanceState = nullptr;
  HostDelivery delivery(order, {}, 1, 1);
  delivery.announce(editor.record);
  while (delivery.proceed(editor.record).isDone() && editor.record.data) Editor::takeBlock();
  EXPECT_EQ(std::ssize(editor.rows), editor.record.rowBytes * editor.record.imageSize.v);
  return editor.rows;
}

struct Case {
  std::string name = {};
  int bits = 8;
  bool isColor = true;
  OutputColor output = OutputColor::rgb;
  int orientation = 0;
  float angle = 0, scale = 100;
};

class WholeRoad : public HomeTest {
 protected:
  WholeRoad() { acquisition() = {}; }
  ~WholeRoad() override { setSelectorHandlers({}); }

  /// The user sets the session up and says "Scan"; `orders_` are then those of the frames.
  void userScans(std::function<void(Session&)> setUp) {
    setSelectorHandlers(acquireHandlers([this, setUp](Session& session) {
      ++windows_;
      session.editPreferences([](auto& preferences) { preferences.General_Reopen_BL = false; });
      setUp(session);
      orders_.clear();
      for (const FrameSettings& frame : session.frames()) orders_.push_back(session.orderFor(frame));
      return true;
    }));
  }

  void userScans(const Case& wish) {
    userScans([wish](Session& session) {
      session.editPreferences([&](auto& preferences) { preferences.CMS_Internal_to_Output = wish.output; });
      FrameSettings& frame = session.frames().front() = session.newFrame();
      frame.setUprightRect({0.05, 0.04, 0.28, 0.16});
      frame.rotationAngle = wish.angle;
      if (wish.angle != 0) frame.setScanRect(frame.rotationBox = {0.03, 0.01, 0.32, 0.22});
      frame.bitDepth = std::uint8_t(wish.bits);
      frame.colorMode = wish.isColor ? FrameColorMode::color : FrameColorMode::oneChannel;
      frame.scaleX = frame.scaleY = wish.scale;
      session.changeOrientation({.flipX = std::uint8_t(wish.orientation >> 3),
                                 .flipY = std::uint8_t(wish.orientation >> 2 & 1),
                                 .quarterTurns = std::int16_t(wish.orientation & 3)});
    });
  }

  /// Gives the paths that the launcher was told to write.
  std::vector<std::string> runLauncher(
      const std::function<void()>& beforeEachFile = [] {}, AcquireEntryPoint entryPoint = handleHostCall) {
    std::vector<std::string> paths;
    const auto askForFileName = [&](const std::string&) {
      beforeEachFile();
      return paths.emplace_back(at("host" + std::to_string(paths.size()) + ".tif"));
    };
    runHostLoop(entryPoint, {.picture = picture_},
                {askForFileName, [](const std::string& message) { ADD_FAILURE() << message; }});
    return paths;
  }

  void expectSameAsFile(const std::string& hostPath, const RunOrder& order) {
    Progress progress;
    ASSERT_EQ(deliverToFile(order, {.path = at("file.tif"), .replaced = {at("file.tif")}}, progress).reason,
              "");
    const TiffPicture file = readTiff(at("file.tif"));
    TiffPicture host = readTiff(hostPath);
    ASSERT_FALSE(host.rows.empty());
    if (host.photometric == PHOTOMETRIC_CIELAB) {
      host.bits == 8 ? lowerChroma<std::uint8_t>(host.rows) : lowerChroma<std::uint16_t>(host.rows);
    }
    if (host.bits == 1 && file.photometric != host.photometric) {
      for (std::uint8_t& eight : host.rows) eight = std::uint8_t(~eight);
    }
    EXPECT_EQ(std::tie(host.width, host.height, host.bits), std::tie(file.width, file.height, file.bits));
    EXPECT_TRUE(host.rows == file.rows);
  }

  /// Closes the next window that is neither splash nor progress, and keeps what it says.
  void expectMessage() {
    QObject::connect(&watch_, &QTimer::timeout, [this] {
      for (QWidget* window : QApplication::topLevelWidgets()) {
        auto* dialog = dynamic_cast<CblDialog*>(window);
        if (!dialog || !dialog->isVisible() || dialog->windowType() == Qt::SplashScreen) continue;
        if (dialog->findChild<QProgressBar*>()) continue;
        for (const QLabel* label : dialog->findChildren<QLabel*>()) messages_ += label->text().toStdString();
        dialog->endDialog(1);
      }
    });
    watch_.start(5);
  }

  std::string picture_ = putPicture("picture.jpg", 120);
  std::vector<RunOrder> orders_;
  int windows_ = 0;
  std::string messages_;
  QTimer watch_;
};

TEST_F(WholeRoad, HostAndFileGetTheSamePixels) {
  std::vector<Case> cases{{"line art", 1, false},
                          {"line art, turned", 1, false, OutputColor::rgb, 1},
                          {"grey", 8, false},
                          {"deep grey", 16, false},
                          {"deep colour", 16},
                          {"L*a*b*", 8, true, OutputColor::lab},
                          {"deep L*a*b*", 16, true, OutputColor::lab},
                          {"CMYK", 8, true, OutputColor::cmyk},
                          {"deep CMYK", 16, true, OutputColor::cmyk},
                          {.name = "free angle", .orientation = 9, .angle = 0.2F},
                          {.name = "smaller", .scale = 37},
                          {.name = "several blocks", .bits = 16, .orientation = 3, .scale = 700}};
  for (int way = 0; way < 16; ++way)
    cases.push_back({.name = "way " + std::to_string(way), .orientation = way});
  for (const Case& wish : cases) {
    SCOPED_TRACE(wish.name);
    userScans(wish);
    const auto paths = runLauncher();
    ASSERT_EQ(paths.size(), 1U);
    expectSameAsFile(paths[0], orders_.at(0));

    EXPECT_TRUE(blocksOf(orders_.at(0), true) == blocksOf(orders_.at(0), false));
  }
}

void makeJobOfThree(Session& session) {
  session.editPreferences([](auto& preferences) { preferences.SaveFile_Batch = true; });
  session.frames().clear();
  for (const double width : {0.1, 0.2, 0.3}) {
    session.frames().emplace_back(session.newFrame()).setUprightRect({0, 0, width, 0.2});
  }
}

TEST_F(WholeRoad, JobOfThreeNeedsOneWindow) {
  userScans(makeJobOfThree);
  expectMessage();
  const auto paths = runLauncher();
  ASSERT_EQ(paths.size(), 3U);
  for (std::size_t i = 0; i < paths.size(); ++i) expectSameAsFile(paths[i], orders_.at(i));
  EXPECT_EQ(windows_, 1);
  EXPECT_NE(messages_, "") << "the end of the batch is told";
}

TEST_F(WholeRoad, AMissingProfileIsToldOnceAtTheStart) {
  {
    Session session({});
    ASSERT_TRUE(session.openPicture(picture_).isDone());
    session.editPreferences([this](auto& preferences) { preferences.CMS_Profile_Internal = at("own.icc"); });
    ASSERT_TRUE(session.close().isDone());
  }
  userScans(makeJobOfThree);
  expectMessage();
  EXPECT_EQ(runLauncher().size(), 3U);
  EXPECT_THAT(messages_, HasSubstr("own.icc"));
  EXPECT_EQ(messages_.find("own.icc"), messages_.rfind("own.icc"));
}

TEST_F(WholeRoad, JobThatCannotNoteItsNextFrameSaysHowFarItCame) {
  expectMessage();
  for (const bool isCommonStore : {false, true}) {
    userScans([=](Session& session) {
      makeJobOfThree(session);
      (isCommonStore ? session.appStore() : session.deviceStore()).close();
    });
    EXPECT_EQ(runLauncher().size(), 1U);
    EXPECT_THAT(std::exchange(messages_, {}), HasSubstr("Von 3 Bildern wurde 1 übergeben"));
  }
}

TEST_F(WholeRoad, LoadedModuleGoesOnWithAStoredJob) {
  {
    Session session({});
    ASSERT_TRUE(session.openPicture(picture_).isDone());
    makeJobOfThree(session);
    session.editPreferences(
        [](auto& preferences) { preferences.SaveFile_Batch = preferences.General_Reopen_BL = false; });
    for (const FrameSettings& frame : session.frames()) orders_.push_back(session.orderFor(frame));
    ASSERT_TRUE(setNextFrameOfJob(session.deviceStore(), {}, 0) && session.close().isDone());
  }
  static const AcquireEntryPoint module =
      loadAcquireModule(getModuleFolder() + "Brightlane (KST Studio).8ba");
  ASSERT_TRUE(module);
  // A host that prepares begins anew, and the job would be forgotten.
  const auto unprepared = [](std::int16_t selector, AcquireRecord* record, void** data,
                             std::int16_t* result) {
    if (AcquireSelector(selector) != AcquireSelector::prepare) module(selector, record, data, result);
  };
  const auto paths = runLauncher([] {}, unprepared);
  ASSERT_EQ(paths.size(), 3U);
  for (std::size_t i = 0; i < paths.size(); ++i) expectSameAsFile(paths[i], orders_.at(i));
}

TEST_F(WholeRoad, ScanInTheMainWindowSendsABatchToAnEditor) {
  ASSERT_TRUE(Session({}).openPicture(picture_).isDone());
  setSelectorHandlers(acquireHandlers([this](Session& session) {
    ++windows_;
    makeJobOfThree(session);
    session.frames().push_back(session.newFrame());
    session.frames().back().scaleX = 30'000;
    whenDialogOpens([&](CblDialog& window) {
      whenDialogOpens([](CblDialog& tooWide) { tooWide.endDialog(1); });
      window.sendCommand(command::scan);
      EXPECT_EQ(session.frames().front().scaleX, 30'000) << "the frame that is too large is shown";
      session.frames().pop_front();
      // However the frames were clicked, the host gets them as they lie on the picture.
      session.frames().sort([](const auto& a, const auto& b) { return a.scanWidth > b.scanWidth; });
      window.sendCommand(command::scan);
    });
    session.editPreferences([](PreferencesRecord& options) { options.General_Open_GXT_Start = false; });
    const bool delivers = runWiredMainWindow(session);
    expectMessage();
    return delivers;
  }));
  Editor editor(host_signature::imageEditor);
  for (const std::size_t width : {30, 60, 90}) EXPECT_EQ(editor.acquire().size(), width * 60 * 3);
  EXPECT_EQ(windows_, 1);
}

TEST_F(WholeRoad, JobEndsAtAFrameThatIsGone) {
  userScans(makeJobOfThree);
  Editor editor(host_signature::imageEditor);
  {
    Session between({});
    ASSERT_TRUE(between.openPicture(picture_).isDone());
    ASSERT_TRUE(setNextFrameOfJob(between.deviceStore(), {}, 1) && between.close().isDone());
  }
  EXPECT_EQ(editor.call(AcquireSelector::start), acquireStopped);
  EXPECT_EQ(windows_, 0);
  EXPECT_EQ(editor.call(AcquireSelector::start), acquireDone);
  EXPECT_EQ(windows_, 1);
}

TEST_F(WholeRoad, SourceThatIsCutOffEndsTheJobAndCostsNothing) {
  userScans(makeJobOfThree);
  expectMessage();
  const std::string whole = readTextFile(picture_).value();
  put("host0.tif", "old");
  EXPECT_EQ(runLauncher([&] { put("picture.jpg", whole.substr(0, 100)); }).size(), 1U);
  EXPECT_THAT(messages_, HasSubstr("picture.jpg"));
  EXPECT_EQ(readTextFile(at("host0.tif")), "old");

  put("picture.jpg", whole);
  Session next({});
  ASSERT_TRUE(next.openLastPicture().isDone());
  EXPECT_EQ(next.frames().size(), 3U);
  EXPECT_FALSE(nextFrameOfJob(next.deviceStore()));
}

TEST_F(WholeRoad, ScratchFolderThatTakesNoFileIsNamed) {
  userScans([](Session& session) {
    session.editPreferences([](auto& preferences) { preferences.General_Scratch_Disk = "/proc/"; });
  });
  expectMessage();
  EXPECT_FALSE(fileExists(runLauncher().at(0)));
  EXPECT_THAT(messages_, HasSubstr("/proc/"));
}

TEST_F(WholeRoad, HostWithAdvanceStateGetsEverythingInOneCall) {
  userScans(Case{.orientation = 1, .angle = 0.2F, .scale = 1000});
  runLauncher();
  Editor editor(host_signature::interleavedPixels);
  ASSERT_EQ(editor.call(AcquireSelector::start), acquireDone);
  ASSERT_EQ(editor.call(AcquireSelector::proceed), acquireDone);
  EXPECT_EQ(editor.record.data, nullptr);
  ASSERT_EQ(editor.call(AcquireSelector::finish), acquireDone);
  EXPECT_GT(editor.rows.size(), 1'000'000U);
  EXPECT_TRUE(editor.rows == readTiff(at("host0.tif")).rows);
  EXPECT_EQ(editor.record.iCCprofileSize, std::ssize(profileToEmbed(orders_.at(0))));
  EXPECT_THAT(std::string(editor.profile.begin(), editor.profile.end()), HasSubstr("acsp"));
}

TEST_F(WholeRoad, HostThatCancelsEndsTheJobWithoutAMessage) {
  ASSERT_TRUE(Session({}).openPicture(picture_).isDone());
  userScans(makeJobOfThree);
  expectMessage();
  Editor editor(host_signature::imageEditor);
  editor.answer = 1;
  ASSERT_EQ(editor.call(AcquireSelector::start), acquireDone);
  EXPECT_TRUE(editor.record.acquireAgain);
  EXPECT_EQ(editor.call(AcquireSelector::proceed), acquireStopped);
  editor.call(AcquireSelector::finish);
  EXPECT_FALSE(editor.record.acquireAgain);
  EXPECT_EQ(editor.record.iCCprofileData, nullptr);
  EXPECT_EQ(messages_, "");
}

}  // namespace
