#pragma once

#include <QSizeF>
#include <QString>

#include "qtdialogs/profiling/ui/sheet.h"

/// What is printed around the patches, for the user's archive.
struct TargetNotes {
  QString program, printer, inks, paper, settings, date;
};

/// The target is no larger than on A4, so that it fits a scanner. `paperSize` is in millimetres.
Sheet targetSheet(const TargetNotes& notes, QSizeF paperSize);
