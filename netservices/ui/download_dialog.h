#pragma once

#include <string>

#include "netservices/addresses.h"

class QWidget;

/// Fetches the reference file of a target into the folder, behind a dialog that can cancel. After false the
/// folder is as it was, and the error log has the reason.
bool downloadReferenceFile(QWidget* owner, const ServiceCaller& caller, const std::string& referenceName,
                           const std::string& folder);
