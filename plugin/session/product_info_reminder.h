#pragma once

#include <chrono>

#include "settings/stores/record_store.h"

// The product information shows itself once a month, from a month after the first start on.

bool isProductInfoDue(TaggedRecordFile& appStore, std::chrono::year_month_day today);
/// Notes that it was shown.
void setProductInfoReminder(TaggedRecordFile& appStore, std::chrono::year_month_day today);
