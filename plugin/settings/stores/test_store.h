#pragma once

#include <gtest/gtest.h>

#include "platform/files/temporary_file.h"
#include "settings/stores/record_store.h"

/// The base of tests that need a store. It is open and empty, and goes with them.
class StoreTest : public testing::Test {
 protected:
  StoreTest() { EXPECT_EQ(store.open(file.path()), StoreStatus::open); }

  TemporaryFile file{"store.prf"};
  TaggedRecordFile store;
};
