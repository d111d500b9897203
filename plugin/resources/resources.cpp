#include "resources/resources.h"

#include <QFile>

/// The files of a static library have to be asked for; asking again does no harm.
static void registerResources() {
  Q_INIT_RESOURCE(brightlane);
}

std::string readResource(const std::string& path) {
  registerResources();
  QFile file(QString::fromStdString(":/brightlane/" + path));
  return file.open(QFile::ReadOnly) ? file.readAll().toStdString() : "";
}
