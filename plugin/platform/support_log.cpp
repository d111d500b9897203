/*
 * Keeps one log file for the whole process and fills it with facts about the machine, the host and
 * the installation. Opening a new log chooses the place and empties the file; opening it again
 * appends at the same place. The header, the version line and the report of the frames all pass
 * through writeLogText, which takes the lock that the callers may already hold. Closing adds the
 * frames' report if this log has none yet.
 */
#include "platform/support_log.h"

#include <gnu/libc-version.h>
#include <unistd.h>

#include <QProcess>
#include <QSysInfo>
#include <ctime>
#include <fstream>
#include <map>
#include <mutex>

#include "platform/configuration.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/processor.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

struct SupportLog {
  // It is recursive because writeLogHeader and closeSupportLog hold it while they call
  // writeLogText, which locks it again. A plain mutex would block there for good.
  std::recursive_mutex mutex;
  std::ofstream file;
  LogPlace place = LogPlace::dataFolder;
  // This is reset by openNewSupportLog but not by openSupportLog, so that a log which is reopened
  // to append doesn't get the report twice.
  bool hasFrames = false;
};
SupportLog supportLog;

std::string logFolder(LogPlace place) {
  switch (place) {
    case LogPlace::desktop:
      return getDesktopFolder();
    case LogPlace::supportFolder:
      return getSupportFolder();
    case LogPlace::dataFolder:
      break;
  }
  return getMakerDataFolder();
}

bool openLogFile(std::ios::openmode mode) {
  // A stream that is still open can't be opened again, and close() sets the fail bit when nothing
  // was open. clear() removes that, along with errors left by writes to a closed log.
  supportLog.file.close();
  supportLog.file.clear();
  supportLog.file.open(joinPath(logFolder(supportLog.place), "BL_LogFile.txt"), mode);
  return supportLog.file.is_open();
}

void writeFact(const char* label, const std::string& value) {
  std::string line(label);
  // Labels are padded to 13 characters so that the colons line up. "Date and time" fits exactly; a
  // longer label would be cut.
  line.resize(13, ' ');
  writeLogText(line + ": " + value);
}

void writeTexts(std::initializer_list<Text> texts) {
  for (const Text text : texts) writeLogText(stringText(text));
  writeLogText("");
}

std::string dateAndTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  const auto text = [](int number) { return std::to_string(number); };
  // tm counts months from 0 and years from 1900. Numbers aren't padded: 5 March 2026, 9:04:07
  // becomes "5.3.2026  9:4:7".
  return text(local.tm_mday) + "." + text(local.tm_mon + 1) + "." + text(local.tm_year + 1900) + "  " +
         text(local.tm_hour) + ":" + text(local.tm_min) + ":" + text(local.tm_sec);
}

std::string hostName(std::uint32_t signature) {
  static const std::map<std::string, std::string> names = {{"8BIM", "Adobe PhotoShop"},
                                                           {"PPUB", "Micrografix PicturePublisher"},
                                                           {"BLAp", "BL_Launcher"},
                                                           {"ZEVa", "BL_Launcher for Hotfolder"}};
  std::string code;
  // The highest byte gives the first character: 0x3842494D becomes "8BIM". Bytes that aren't
  // printable ASCII become "?", so an odd signature can't disturb the log, and a code that isn't
  // in the table is shown in quotes.
  for (int shift = 24; shift >= 0; shift -= 8) {
    const char c = static_cast<char>(signature >> shift);
    code += c >= ' ' && c < 0x7F ? c : '?';
  }
  const auto known = names.find(code);
  return known == names.end() ? "'" + code + "'" : known->second;
}

void writePermissions() {
  // Climbs from the module through each folder above it. The loop relies on getFolderOfPath
  // answering an empty path in the end.
  for (std::string path = getModulePath(); !path.empty(); path = getFolderOfPath(path)) {
    const std::string name = getFileNamePart(path);
    const bool writable = access(path.c_str(), W_OK) == 0;
    writeFact("Permissions", "<" + (name.empty() ? path : name) + ">: " + (writable ? "unlocked" : "LOCKED"));
  }
}

std::string inMegabytes(std::int64_t bytes) {
  const double megabytes = static_cast<double>(bytes) / (1 << 20);
  // Exactly 1024 MB is still written as "1024 MB", while 1536 MB becomes "1.50 GB".
  return megabytes > 1024 ? formatFixedPoint(megabytes / 1024, 2) + " GB"
                          : formatFixedPoint(megabytes, 0) + " MB";
}

void writeMachine(const LogHeaderFacts& facts) {
  writeFact("System", QSysInfo::prettyProductName().toStdString() + " (" +
                          QSysInfo::kernelType().toStdString() + " " +
                          QSysInfo::kernelVersion().toStdString() + ")");
  writeFact("Memory", inMegabytes(std::int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE)) + " RAM");
  for (const std::string& folder : {getAppDataFolder(), getSpecialFolder(), systemTemporaryFolder()}) {
    // A folder whose free space can't be found out is listed with 0 MB.
    writeFact("Volume", folder + " (" + inMegabytes(getVolumeFreeSpace(folder).value_or(0)) + " free)");
  }
  for (const std::string& display : facts.displays) writeFact("Display", display);
  writeFact("Library", std::string("Qt ") + qVersion());
  writeFact("Library", std::string("glibc ") + gnu_get_libc_version());
  for (const std::string& library : facts.libraries) writeFact("Library", library);
}

void writeProcessor() {
  const ProcessorInfo processor = identifyProcessor();
  writeFact("Processor", processor.name + " (family " + std::to_string(processor.family) + ", model " +
                             std::to_string(processor.model) + ", stepping " +
                             std::to_string(processor.stepping) + ", " + std::to_string(processor.threads) +
                             " threads)");
  const std::string line(73, '-');
  writeLogText("\n" + line + "\nSupported CPU features:\n" + line);
  for (const auto& [name, usable] : processor.features)
    writeLogText("\t" + name + "\t\t" + (usable ? "yes" : "no"));
  writeLogText("");
}

/// What the program prints, or why it doesn't.
std::string runTool(const std::string& program) {
  constexpr int timeLimit = 5000;  // milliseconds; the start of the program waits for it
  QProcess process;
  process.setProcessChannelMode(QProcess::MergedChannels);
  process.start(QString::fromStdString(program), QStringList());
  if (!process.waitForStarted(timeLimit)) return program + ": Process Creation Failed";
  // A tool that reads its standard input meets the end at once instead of waiting for input until
  // the time limit.
  process.closeWriteChannel();
  const bool finished = process.waitForFinished(timeLimit);
  if (!finished) {
    process.kill();
    // The killed process is given time to end before `process` is destroyed. What it printed until
    // then still goes into the report, followed by the timeout line.
    process.waitForFinished(timeLimit);
  }
  return textFromBytes(process.readAll().toStdString()) + (finished ? "" : "\n" + program + ": Timeout");
}

/// The tool examines the machine, which doesn't change while the program runs.
void writeSupportToolReport() {
  // The tool runs at the first call, and later logs reuse its output. A change of the setting
  // therefore has no effect until the program starts again.
  static const std::string report = [] {
    const std::string program = configurationValue("Support", "tool");
    return program.empty() ? "" : runTool(program);
  }();
  if (!report.empty()) writeLogText(report + "\n");
}

}  // namespace

std::string getSupportFolder() {
  const std::string folder = joinPath(getDesktopFolder(), "BL_Support_Files/");
  return createFolderTree(folder) ? folder : "";
}

bool openNewSupportLog(LogPlace place) {
  const std::lock_guard lock(supportLog.mutex);
  // The place is kept even if opening fails, so openSupportLog tries the same one later.
  supportLog.place = place;
  supportLog.hasFrames = false;
  return openLogFile(std::ios::trunc);
}

bool openSupportLog() {
  const std::lock_guard lock(supportLog.mutex);
  return openLogFile(std::ios::app);
}

void writeLogText(std::string_view text) {
  const std::lock_guard lock(supportLog.mutex);
  supportLog.file << text << '\n';
}

void writeLogHeader(const LogHeaderFacts& facts) {
  const std::lock_guard lock(supportLog.mutex);
  // Without a log the facts aren't collected, which also saves running the support tool.
  if (!supportLog.file.is_open()) return;
  writeLogText("*** Brightlane LOGFILE ***\n");
  writeTexts({Text::logSeeManual, Text::logAskSupport, Text::logDescribeSteps, Text::fileIsInDataFolder});
  writeTexts({Text::logContents, Text::logMayBeEdited, Text::logOmissionsDelay});
  writeFact("Date and time", dateAndTime());
  writeFact("Platform", "PC");
  writeFact("Plugin", "PhotoShop");
  // The extra line break at the end of a value leaves an empty line after it.
  writeFact("Host", "0x" + hexadecimal(facts.hostSignature) + " (" + hostName(facts.hostSignature) + ")\n");
  writeFact("Path", getModulePath() + "\n");
  writePermissions();
  writeLogText("");
  writeFact("Version", facts.pluginVersion + "\n");
  writeMachine(facts);
  writeProcessor();
  writeSupportToolReport();
}

void writeLogVersionInfo(int dialogLibraryVersion, int neededVersion) {
  writeLogText("\nmarld version: " + std::to_string(dialogLibraryVersion) +
               " (BL: " + std::to_string(neededVersion) + ")");
}

void closeSupportLog(bool writeEndLine, const std::function<std::string()>& reportFrames) {
  const std::lock_guard lock(supportLog.mutex);
  if (!supportLog.file.is_open()) return;
  if (!supportLog.hasFrames && reportFrames) {
    // This runs under the lock. It may write to the log from this thread, but must not wait for
    // another thread that does. An empty report leaves hasFrames false, so the next close asks
    // again.
    const std::string report = reportFrames();
    supportLog.hasFrames = !report.empty();
    if (supportLog.hasFrames) writeLogText(report);
  }
  if (writeEndLine) writeLogText("\n*** END ***");
  supportLog.file.close();
}
