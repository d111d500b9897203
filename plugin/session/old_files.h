#pragma once

#include <functional>
#include <string>
#include <string_view>

// Earlier versions kept their files in a folder beside the plug-in. What is found there moves to the user's
// folders, unless the user has a file of that name already. Nothing here reports a failure.

/// That folder of earlier versions, which is also where installed data stands.
std::string getProductProgramFolder();

/// The application store, with the jobs and captions. `announce` is called before what may take a while.
void moveAppStoreToPrefsFolder(const std::string& oldFolder, const std::function<void()>& announce);
/// The store and the caches of one picture.
void moveDeviceStoreToPrefsFolder(const std::string& oldFolder, std::string_view sourceName);
