#include "platform/files/write_error.h"

#include <cerrno>
#include <system_error>

#include "platform/string_table.h"

std::string describeWriteError(int error) {
  enum Text { diskFull = 216, noRights = 71001, noFolder = 71002 };
  switch (error) {
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return stringText(diskFull);
    case EACCES:
    case EPERM:
    case EROFS:
      return stringText(noRights);
    case ENOENT:
    case ENOTDIR:
      return stringText(noFolder);
    default:
      return std::generic_category().message(error);
  }
}
