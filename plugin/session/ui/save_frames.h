#pragma once

#include <functional>
#include <string>
#include <vector>

class QWidget;
class Session;

/// What "Scan" does when pictures go to files: asks for name and type, looks for existing files, and
/// writes the current frame, or all of a batch, with progress and messages. The frames stay in their list;
/// the preferences may change. `settleFrames` is called when the user has chosen a name. Gives the paths of
/// the files that were written.
std::vector<std::string> saveFramesToFiles(
    QWidget* owner, Session& session, const std::function<void()>& settleFrames = [] {});
