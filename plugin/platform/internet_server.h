#pragma once

#include <string>

/// The maker's server as "https://host" or "https://host:port", from `server` in the section `Internet` of
/// the configuration. It is empty when none is set, and then the program keeps off the network. A setting
/// with another scheme, or with more than host and port, is logged and counts as none.
std::string configuredServer();
