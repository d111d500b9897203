#pragma once

#include <string>

struct PreferencesRecord;
class QWidget;

// These ask the user first, and tell when something could not be deleted. True when the files are gone.

/// The cached files of an album or, without a name, those that belong to none.
bool clearCacheFolder(QWidget* owner, const PreferencesRecord& preferences, const std::string& album = {});
bool deleteCacheFolder(QWidget* owner, const PreferencesRecord& preferences);
