#pragma once

#include "pipeline/run_order.h"
#include "print/job/contact_sheet.h"
#include "settings/stores/record_store.h"

class QWidget;

// These ask for the printer, print, and tell of a failure. They are true when the job was done.

/// Prints the order's frame on one page.
bool printCurrentImage(QWidget* owner, TaggedRecordFile& appStore, const RunOrder& order);
/// Prints all pictures of the sheet, or only the selected ones when the user says so.
bool printContactSheet(QWidget* owner, TaggedRecordFile& appStore, ContactSheet sheet);
