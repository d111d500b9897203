#include "launcher/launcher_texts.h"

#include "platform/string_table.h"

std::string launcherText(LauncherText text) {
  static const StringTable table("launcher_strings.txt");
  return table.text(int(text));
}
