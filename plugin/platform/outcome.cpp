#include "platform/outcome.h"

#include "platform/string_table.h"

Outcome Outcome::outOfMemory() {
  return failed(stringText(Text::tooLittleMemory));
}
