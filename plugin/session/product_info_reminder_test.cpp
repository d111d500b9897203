#include "session/product_info_reminder.h"

#include "settings/stores/test_store.h"

using namespace std::chrono;
using ProductInfoReminder = StoreTest;

TEST_F(ProductInfoReminder, IsDueAMonthLaterAtTheLatestOnItsLastDay) {
  EXPECT_FALSE(isProductInfoDue(store, 2027y / January / 31));
  EXPECT_FALSE(isProductInfoDue(store, 2027y / February / 27));
  EXPECT_TRUE(isProductInfoDue(store, 2027y / February / 28));
  setProductInfoReminder(store, 2027y / December / 5);
  EXPECT_FALSE(isProductInfoDue(store, 2028y / January / 4));
  EXPECT_TRUE(isProductInfoDue(store, 2028y / January / 5));
}
