#include "session/product_info_reminder.h"

#include <tuple>

namespace {

using std::chrono::year_month_day;

constexpr RecordType reminderType = "UpRe";
constexpr std::int32_t reminderId = 128;

struct StoredDay {
  std::uint16_t year = 0, month = 0, weekday = 0, day = 0;
  std::uint16_t time[4] = {};
};
struct Reminder {
  StoredDay lastShown, due;
};
static_assert(sizeof(Reminder) == 32);

StoredDay storedDay(year_month_day date) {
  return {.year = std::uint16_t(int(date.year())),
          .month = std::uint16_t(unsigned(date.month())),
          .day = std::uint16_t(unsigned(date.day()))};
}

/// A shorter month gives its last day.
StoredDay monthAfter(year_month_day date) {
  date += std::chrono::months(1);
  return storedDay(date.ok() ? date : year_month_day(date.year() / date.month() / std::chrono::last));
}

}  // namespace

bool isProductInfoDue(TaggedRecordFile& appStore, year_month_day today) {
  Reminder reminder;
  if (!appStore.readRecord(reminderType, reminderId, reminder)) {
    appStore.writeRecord(reminderType, reminderId, Reminder{{}, monthAfter(today)}, "");
    return false;
  }
  const StoredDay now = storedDay(today), due = reminder.due;
  return std::tie(now.year, now.month, now.day) >= std::tie(due.year, due.month, due.day);
}

void setProductInfoReminder(TaggedRecordFile& appStore, year_month_day today) {
  appStore.writeRecord(reminderType, reminderId, Reminder{storedDay(today), monthAfter(today)}, "");
}
