#pragma once

/// How the patches of a printer's target lie on the sheet: row by row, and the last row may be short.
struct PatchLayout {
  int columns = 0, rows = 0, count = 0;
};
