#pragma once

#include <string>

#include "platform/progress.h"
#include "print/layout/layout.h"

/// Copies the pictures, with the captions that pages show, into the folder of `path` and then writes a
/// document there that names the copies. No picture is replaced, and one that lies in the folder already is
/// named as it is. It throws `WorkFailed` or `WorkCancelled`, and then leaves neither a document nor its
/// copies.
void exportLayout(const Layout& layout, const std::string& path, Progress& progress);
