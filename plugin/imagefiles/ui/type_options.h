#pragma once

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/save_type.h"

class QWidget;

bool hasTypeOptions(EblSaveType type);
/// They are kept from one time to the next, so the save dialogs say what they are. Empty without options.
std::string describeTypeOptions(EblSaveType type, const WriterOptions& options);
/// Lets the user change the options of JPEG, JPEG 2000 or DCS files. The answer is false after Cancel.
bool openTypeOptionsDialog(QWidget* owner, EblSaveType type, WriterOptions& options);
