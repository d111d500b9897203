/*
 * Answers a null request with `wrongSize` and hands others to the dispatcher.
 */
#include "interfaces/pipl.h"
#include "netservices/ui/dispatch.h"

BL_EXPORT NetporterResult Netporter_Dispatch(NetporterRequest* request) {
  return request ? dispatchService(*request) : NetporterResult::wrongSize;
}
