#include "host/entry_point.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <string>

#include "widgets/dialog_driver.h"

namespace {

class EntryPoint : public testing::Test {
 protected:
  EntryPoint() { acquisition() = {}; }
  ~EntryPoint() override {
    setSelectorHandlers({});
    std::free(data_);  // NOLINT(cppcoreguidelines-no-malloc)
  }

  std::int16_t call(AcquireSelector selector) { return call(static_cast<std::int16_t>(selector)); }
  std::int16_t call(std::int16_t selector) {
    std::int16_t result = -1;
    handleHostCall(selector, &record_, &data_, &result);
    return result;
  }

  AcquireRecord record_{};
  void* data_ = nullptr;
};

TEST_F(EntryPoint, HostKeepsTheStateBetweenCalls) {
  setSelectorHandlers({.prepare = [] { acquisition().kept.deliveryFrame.resolution = 300; }});
  EXPECT_EQ(call(AcquireSelector::prepare), 0);
  acquisition().kept = {};
  EXPECT_EQ(call(6), acquireBadParameters);
  EXPECT_EQ(call(-1), acquireBadParameters);
  EXPECT_EQ(acquisition().kept.deliveryFrame.resolution, 300);
}

TEST_F(EntryPoint, StateOfAnotherRunEndsTheSessionOfThisOne) {
  std::string calls;
  setSelectorHandlers({.endSession = [&] { calls += "end "; }});
  call(AcquireSelector::prepare);
  call(AcquireSelector::finalize);
  EXPECT_EQ(calls, "");
  std::memset(data_, 0xAB, 76984);
  call(AcquireSelector::finalize);
  EXPECT_EQ(calls, "end ");
  EXPECT_GE(acquisition().kept.deliveryFrame.toneBlocks[0].shadow, 0) << "a damaged frame is repaired";
}

TEST_F(EntryPoint, FailedStartIsToldAndEndsTheSession) {
  std::string calls;
  setSelectorHandlers({.start =
                           [&] {
                             calls += "start ";
                             std::int16_t nested = 0;
                             handleHostCall(1, &record_, &data_, &nested);
                             EXPECT_EQ(nested, acquireStopped);
                             throw std::runtime_error("no picture");
                           },
                       .endSession = [&] { calls += "end "; }});
  whenDialogOpens([&](CblDialog& message) {
    calls += "told ";
    message.endDialog(1);
  });
  record_.acquireAgain = 1;
  EXPECT_EQ(call(AcquireSelector::start), acquireStopped);
  EXPECT_EQ(calls, "end start told end ");
  EXPECT_EQ(record_.acquireAgain, 0);
}

}  // namespace
