#pragma once

#include "settings/documents/xml_document.h"

struct PreferencesRecord;

XmlDocument putPreferences(const PreferencesRecord& preferences);
/// What the document doesn't have keeps its value. It answers false when it holds something else.
bool getPreferences(const XmlDocument& document, PreferencesRecord& preferences);
