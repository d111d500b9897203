#include "widgets/input/drops.h"

#include <QDropEvent>

bool takeAsCopy(QDropEvent& event, bool isWanted) {
  const bool takes = isWanted && event.possibleActions().testFlag(Qt::CopyAction);
  event.setDropAction(Qt::CopyAction);
  event.setAccepted(takes);
  return takes;
}
