#pragma once

#include "host/selectors.h"

HostFacts hostFactsOf(const AcquireRecord& record);

/// Opens the session, and either goes on with a job or lets the user work. Afterwards the session is closed
/// again, and there is a delivery unless the result says "stopped".
void handleAcquireStart(const MainWindowSlot& runMainWindow);
