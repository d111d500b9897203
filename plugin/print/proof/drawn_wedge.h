#pragma once

#include "print/proof/proof_setup.h"

/// The wedge that the program draws itself, for whoever has none: three rows of twenty patches. The guide
/// names their inks.
MediaWedge drawMediaWedge();
