#include <mutex>

#include "host/entry_point.h"
#include "host/selectors.h"
#include "host/wiring/main_window.h"
#include "interfaces/pipl.h"

BL_EXPORT constexpr PiplResource PIPL = makePipl("Brightlane (KST Studio)", "Brightlane", "ENTRYPOINT");
BL_EXPORT const char MODULE_VERSION[] = BL_VERSION;

BL_EXPORT void ENTRYPOINT(std::int16_t selector, AcquireRecord* record, void** data, std::int16_t* result) {
  static std::once_flag isWired;
  std::call_once(isWired, [] { setSelectorHandlers(acquireHandlers(runWiredMainWindow)); });
  handleHostCall(selector, record, data, result);
}
