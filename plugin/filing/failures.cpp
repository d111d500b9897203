#include <algorithm>
#include <cerrno>

#include "filing/file_errors.h"
#include "filing/filing.h"
#include "platform/files/paths.h"
#include "platform/files/write_error.h"
#include "platform/text.h"

std::string describeFileError(int error) {
  switch (error) {
    case ENOENT:
      return "Die Datei ist nicht mehr vorhanden.";
    case EACCES:
    case EPERM:
    case EROFS:
      return "Die Rechte dafür fehlen, oder der Datenträger ist schreibgeschützt.";
    case ENAMETOOLONG:
      return "Der Name ist zu lang.";
    case EINVAL:
    case EILSEQ:
      return "Der Datenträger nimmt diesen Namen nicht an.";
    case EIO:
      return "Der Datenträger lässt sich nicht lesen oder beschreiben.";
    default:
      return describeWriteError(error);
  }
}

std::vector<FileFailure> failuresOf(std::span<const FiledPicture> results) {
  std::vector<FileFailure> failures;
  for (const FiledPicture& filed : results) {
    if (filed.outcome.hasFailed()) failures.push_back({filed.source, filed.outcome.reason});
  }
  return failures;
}

std::string describeFailures(std::span<const FileFailure> failures, const std::string& whatFailed) {
  constexpr std::size_t mostNamed = 5;
  if (failures.empty()) return {};
  std::string text =
      failures.size() == 1 ? "1 Datei konnte" : std::to_string(failures.size()) + " Dateien konnten";
  text += " nicht " + whatFailed + ".\n";
  for (const FileFailure& failure : failures.first(std::min(failures.size(), mostNamed)))
    text += "\n" + textFromBytes(getFileNamePart(failure.path)) + ": " + failure.reason;
  if (failures.size() > mostNamed)
    text += "\n… und " + std::to_string(failures.size() - mostNamed) + " weitere";
  return text;
}

std::string joinedMessages(const std::string& first, const std::string& second) {
  return first + (first.empty() || second.empty() ? "" : "\n\n") + second;
}
