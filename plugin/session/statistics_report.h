#pragma once

#include <string>

class Session;

/// The options and all frames of the open picture as text.
std::string statisticsReport(const Session& session);
