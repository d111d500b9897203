#pragma once

#include "print/ui/proof/proofing.h"

/// Every change takes effect at once, and a cancel takes all of them back.
void runProofingSettings(QWidget* owner, Proofing& proofing);

/// Asks whether a proof is to be printed, unless `dontAskAgain` is set. The user may set it.
bool confirmProofPrint(QWidget* owner, bool& dontAskAgain);
