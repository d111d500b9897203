#pragma once

#include <string>

/// Makes `home` anew, as the home of this process. From now on the process can write nowhere else, and start
/// no other program. Call it before there is a second thread. It answers false when the kernel can't see to
/// that. The folder "Card" in it is a disk of its own if the process may mount one.
bool lockInto(const std::string& home);

/// Links and finished pictures are not handed to the desktop. Needs the application.
void ignoreLinks();
