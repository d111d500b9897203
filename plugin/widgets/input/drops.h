#pragma once

class QDropEvent;

/// Takes a drop as a copy or not at all: its sender deletes what it is told was moved. Belongs into every
/// event of the drag, since senders go by the answer before the drop.
bool takeAsCopy(QDropEvent& event, bool isWanted);
