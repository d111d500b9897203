#pragma once

#include <string>

// An unfinished file has a name that tells which process on which machine is at work on it. So whatever a
// killed program has left can be swept when its folder is next written to, and nothing else.

/// A name that nothing had until now, beside `path`.
std::string unfinishedNameBeside(const std::string& path);

/// The folder for the old files that stand aside while others take their places. `unfinished` is the name of
/// the one that comes last: as long as that exists, the old files belong back.
std::string keptFolderOf(const std::string& unfinished);

/// The name for a note that the file `target` is empty, and only holds the name for another one.
std::string noteOfHeldName(const std::string& target);

/// Removes what killed programs have left in the folder of `path`, and puts back what stood aside there.
void sweepUnfinishedFilesBeside(const std::string& path);
