#include "host/log_facts.h"

#include <lcms2.h>
#include <oneapi/tbb/version.h>
#include <openjpeg.h>

#include <QGuiApplication>
#include <QScreen>

LogHeaderFacts logHeaderFacts(std::uint32_t hostSignature) {
  const int colorEngine = cmsGetEncodedCMMversion();
  LogHeaderFacts facts{
      .hostSignature = hostSignature,
      .pluginVersion = BL_VERSION,
      .displays = {},
      .libraries = {
          "LittleCMS " + std::to_string(colorEngine / 1000) + '.' + std::to_string(colorEngine % 1000 / 10),
          std::string("OpenJPEG ") + opj_version(), std::string("oneTBB ") + TBB_runtime_version()}};
  for (const QScreen* screen : QGuiApplication::screens()) {
    const QSize size = screen->size() * screen->devicePixelRatio();
    facts.displays.push_back(QStringLiteral("%1, %2 x %3, %4 bit")
                                 .arg(screen->name())
                                 .arg(size.width())
                                 .arg(size.height())
                                 .arg(screen->depth())
                                 .toStdString());
  }
  return facts;
}
