#pragma once

#include "interfaces/netporter_request.h"

/// Does the service that the request asks for, and returns when its dialogs have ended. What needs the server
/// fails when none is set.
NetporterResult dispatchService(NetporterRequest& request);
