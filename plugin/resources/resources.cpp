#include "resources/resources.h"

#include <QtCore/qglobal.h>

void registerResources() {
  Q_INIT_RESOURCE(brightlane);
}
