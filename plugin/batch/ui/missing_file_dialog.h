#pragma once

#include <string>

#include "batch/job_folder.h"

class QWidget;

/// Asks what is to become of an entry whose file is gone or holds another picture, and lets the user look for
/// it.
MissingFileAnswer runMissingFileDialog(QWidget* owner, const std::string& path);
