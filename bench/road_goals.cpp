// The road from file to file, for 6000 x 4000 x 3 x 16 bits. `deliver_file` does the work, so that its start
// and its memory count as they do for the program that it is compared with.

#include <sys/resource.h>

#include "goal.h"
#include "platform/files/folders.h"
#include "scan_picture.h"

int main() {
  const GoalHome home;
  const std::string scan = home.at("scan.tif");
  writeScanPicture(scan);
  const auto deliver = [&](const std::string& options) {
    return shellMilliseconds(
        "'" + getModuleFolder() + "deliver_file' " + options + " " + scan + " " + home.at("ours.tif"), 5);
  };

  const double corrected = deliver("");
  rusage children{};
  getrusage(RUSAGE_CHILDREN, &children);
  const double copied = shellMilliseconds("vips copy " + scan + " " + home.at("theirs.tif"), 5);
  showFigure("TIFF with all corrections", corrected, "ms");
  goal("... against vips copy", corrected / copied, 0.75, "times");
  goal("... its memory", double(children.ru_maxrss) / 1024, 100, "MB");

  const std::tuple<const char*, const char*, double> extras[] = {{"turned", "--turn", 2},
                                                                 {"at an angle", "--angle 3", 2},
                                                                 {"with four soft masks", "--masks", 1.5},
                                                                 {"with adaptive contrast", "--contrast", 2}};
  for (const auto& [name, options, atMost] : extras) {
    goal(std::string("the same ") + name, deliver(options) / corrected, atMost, "times");
  }
  return goalsResult();
}
