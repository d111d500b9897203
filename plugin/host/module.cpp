#include "host/entry_point.h"
#include "interfaces/pipl.h"

BL_EXPORT constexpr PiplResource PIPL = makePipl("Brightlane (KST Studio)", "Brightlane", "ENTRYPOINT");
BL_EXPORT const char MODULE_VERSION[] = BL_VERSION;

BL_EXPORT void ENTRYPOINT(std::int16_t selector, AcquireRecord* record, void** data, std::int16_t* result) {
  handleHostCall(selector, record, data, result);
}
