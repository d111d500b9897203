#pragma once

#include <string>

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/save_type.h"

class QWidget;

/// As the lists of types show it: "TIFF (*.tif)".
std::string saveTypeName(EblSaveType type);

bool hasTypeOptions(EblSaveType type);
/// Lets the user change the options of JPEG, JPEG 2000 or DCS files. The answer is false after Cancel.
bool openTypeOptionsDialog(QWidget* owner, EblSaveType type, WriterOptions& options);
