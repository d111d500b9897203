#pragma once

#include <string>

#include "imagefiles/output/save_type.h"
#include "settings/stores/record_store.h"

class QWidget;
struct WriterOptions;

/// As the lists of types show it: "TIFF (*.tif)".
std::string saveTypeName(EblSaveType type);

bool hasTypeOptions(EblSaveType type);
/// Lets the user change the stored options of JPEG, JPEG 2000 or DCS files.
void openTypeOptionsDialog(QWidget* owner, EblSaveType type, TaggedRecordFile& store);
/// The same for options that aren't the stored ones. The answer is false when the user cancels.
bool openTypeOptionsDialog(QWidget* owner, EblSaveType type, WriterOptions& options);

/// Tells the user that the store has refused what was chosen.
void showNotStoredAlert(QWidget* owner);
