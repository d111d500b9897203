#pragma once

class MainWorkbench;

/// Adds the button of the hot folders, when the dialog library is there.
void wireHotFolders(MainWorkbench& workbench);
