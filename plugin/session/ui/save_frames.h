#pragma once

#include <string>
#include <vector>

class QWidget;
class Session;

/// What "Scan" does when pictures go to files: asks for name and type, checks sizes and existing files, and
/// writes the current frame, or all of a batch, with progress and messages. The frames stay in their list;
/// the preferences may change. Gives the paths of the files that were written.
std::vector<std::string> saveFramesToFiles(QWidget* owner, Session& session);

/// What "Scan" asks first when pictures go to the host: false, after a message, when one is too large.
bool checkFramesForHost(QWidget* owner, const Session& session);
