#include "platform/files/write_error.h"

#include <cerrno>
#include <system_error>

#include "platform/string_table.h"

std::string describeWriteError(int error) {
  switch (error) {
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return stringText(Text::diskFull);
    case EACCES:
    case EPERM:
    case EROFS:
      return stringText(Text::noRightToWrite);
    case ENOENT:
    case ENOTDIR:
      return stringText(Text::noSuchFolder);
    case EEXIST:
      return "Inzwischen gibt es eine andere Datei mit diesem Namen. Sie wird nicht ersetzt.";
    default:
      return std::generic_category().message(error);
  }
}
