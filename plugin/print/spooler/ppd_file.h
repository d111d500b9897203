#pragma once

#include <string>

#include "print/spooler/spooler.h"

/// Fills papers, options and resolution of the queue from a PPD file. A file that can't be read adds nothing.
void readPpdFile(const std::string& path, PrintQueue& queue);
