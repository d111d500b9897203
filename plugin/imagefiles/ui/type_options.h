#pragma once

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/save_type.h"

class QWidget;

bool hasTypeOptions(EblSaveType type);
/// Lets the user change the options of JPEG, JPEG 2000 or DCS files. The answer is false after Cancel.
bool openTypeOptionsDialog(QWidget* owner, EblSaveType type, WriterOptions& options);
