#include <QUrl>
#include <cstdint>
#include <cstdlib>

#include "netservices/update_answer.h"
#include "platform/outcome.h"

// Whatever the server answers, an offer never leads to another host or out of the folder.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  (void)attempt([&] {
    const auto offer = readUpdateOffer({reinterpret_cast<const char*>(data), size}, true);
    const QUrl address(QString::fromStdString("https://host" + offer->path));
    if (address.host() != "host" || offer->fileName.find('/') != std::string::npos) std::abort();
  });
  return 0;
}
