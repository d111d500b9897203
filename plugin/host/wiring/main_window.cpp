#include "host/wiring/main_window.h"

#include "platform/support_log.h"

bool runWiredMainWindow(Session&) {
  openSupportLog();
  writeLogText("This version has no window yet that could show a picture.");
  return false;
}
