#pragma once

#include "print/job/printer_setup.h"

class QWidget;

/// Shows a list for the paper and for each option of the set-up's queue. A cancel leaves the set-up as it is.
bool editPrinterOptions(QWidget* owner, PrinterSetup& setup);
