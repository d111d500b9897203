#pragma once

#include <cstdint>

#include "platform/support_log.h"

/// What the plug-in tells the support log about itself, the displays and the libraries that it works with.
LogHeaderFacts logHeaderFacts(std::uint32_t hostSignature);
