#include "platform/outcome.h"

#include "platform/data_error.h"
#include "platform/error_log.h"
#include "platform/string_table.h"

Outcome Outcome::outOfMemory() {
  return failed(stringText(Text::tooLittleMemory));
}

Outcome Outcome::failedFor(const std::runtime_error& error) {
  writeErrorLog(error.what());
  const bool isAboutData = dynamic_cast<const DataError*>(&error) != nullptr;
  return failed(isAboutData ? stringText(Text::fileIsDamaged)
                            : "Das System hat dabei einen Fehler gemeldet.");
}
