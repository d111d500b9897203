#pragma once

#include <map>
#include <string>

class Session;

/// Names of masks, each with what needs it besides the open picture: any other picture that has a store, or a
/// set of settings. While a job's entry is edited there are none, since it has masks of its own.
std::multimap<std::string, std::string> findOtherMaskUsers(const Session& session);
