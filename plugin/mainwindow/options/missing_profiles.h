#pragma once

#include <string>

#include "settings/device_description.h"

struct PreferencesRecord;

/// What the colour page calls its rows; the message below names them the same.
namespace color_label {
inline constexpr char input[] = "Eingabe -> Intern", monitor[] = "Intern -> Monitor",
                      output[] = "Intern -> Ausgabe", working[] = "Intern", printer[] = "Ausgabe/Drucker",
                      separation[] = "Plug & Play CMYK";
std::string scanner(const DeviceDescription& device, const ScanMode& mode);
}  // namespace color_label

/// Tells which choices of colour management lack which profile; empty when none does.
std::string describeMissingProfiles(const PreferencesRecord& options, const DeviceDescription& device,
                                    const ScanMode& mode);
