#include "platform/files/write_error.h"

#include <cerrno>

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
      return describeSystemError(error);
  }
}

std::string describeSystemError(int error) {
  switch (error) {
    case EACCES:
    case EPERM:
      return "Die Rechte dafür fehlen.";
    case ENOENT:
      return "Es ist nicht mehr da.";
    case EBUSY:
    case ETXTBSY:
      return "Ein anderes Programm benutzt es gerade.";
    case EISDIR:
      return "Das ist ein Ordner.";
    case ENOTDIR:
      return "Das ist kein Ordner.";
    case ENAMETOOLONG:
      return "Der Name ist zu lang.";
    case ELOOP:
      return "Die Verknüpfungen führen im Kreis.";
    case EMFILE:
    case ENFILE:
      return "Zu viele Dateien sind geöffnet.";
    case ENOMEM:
      return "Der Arbeitsspeicher reicht nicht.";
    case EIO:
      return "Der Datenträger lässt sich nicht lesen oder beschreiben.";
    case ENODEV:
    case ENXIO:
    case ENOTCONN:
    case ESTALE:
    case ETIMEDOUT:
    case EHOSTDOWN:
    case EHOSTUNREACH:
      return "Der Datenträger ist nicht erreichbar.";
    default:
      return "Das System meldet den Fehler " + std::to_string(error) + ".";
  }
}
