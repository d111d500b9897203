#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The support log "BL_LogFile.txt" describes the machine, the host and the installation for a call to the
// support. Every start of the program writes it anew; later parts are appended. Any thread may write
// to it. What is written while no log is open goes nowhere, so that nobody needs to ask.

enum class LogPlace {
  dataFolder,
  desktop,       ///< for a user who asked to see it
  supportFolder  ///< with the other files for the support, on the desktop
};

/// "BL_Support_Files" on the desktop; empty when it can't be made.
std::string getSupportFolder();

/// Starts a new log in place of the old one. It answers false when it can't be written: worth one message
/// (text 5000).
bool openNewSupportLog(LogPlace place);
/// Opens the log that was started last to append to it.
bool openSupportLog();

/// What the header says about things that only the modules above know.
struct LogHeaderFacts {
  std::uint32_t hostSignature = 0;  ///< its first character in the highest byte
  std::string pluginVersion;
  std::vector<std::string> displays;
  std::vector<std::string> libraries;  ///< with their versions
};
void writeLogHeader(const LogHeaderFacts& facts);

/// Writes one line, or several.
void writeLogText(std::string_view text);

/// The version of the dialog library, -1 when it isn't loaded, and the one that the plug-in needs.
void writeLogVersionInfo(int dialogLibraryVersion, int neededVersion);

/// `reportFrames` describes the settings of all frames, or answers nothing while there is no frame. Each log
/// gets one such report, when it is first closed with frames there.
void closeSupportLog(bool writeEndLine, const std::function<std::string()>& reportFrames = {});
