#pragma once

class Session;

/// The main window with everything that is wired to it; see `MainWindowSlot`.
bool runWiredMainWindow(Session& session);
