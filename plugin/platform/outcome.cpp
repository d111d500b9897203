#include "platform/outcome.h"

#include "platform/string_table.h"

Outcome Outcome::outOfMemory() {
  constexpr int tooLittleMemory = 210;
  return failed(stringText(tooLittleMemory));
}
