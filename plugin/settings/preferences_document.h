#pragma once

#include "settings/preferences.h"
#include "settings/xml_document.h"

XmlDocument putPreferences(const PreferencesRecord& preferences);
/// What the document doesn't have keeps its value. False when it holds something else.
bool getPreferences(const XmlDocument& document, PreferencesRecord& preferences);
