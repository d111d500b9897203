#include "launcher/launcher_texts.h"

#include "platform/string_table.h"

std::string launcherText(int id) {
  static const StringTable table("launcher_strings.txt");
  return table.text(id);
}
