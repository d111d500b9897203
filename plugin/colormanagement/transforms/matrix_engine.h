#pragma once

#include <lcms2.h>

#include <memory>

#include "colormanagement/transforms/transform_engine.h"

/// An engine for RGB profiles that consist of primaries and tone curves, to another of that kind or to a grey
/// one. It is many times faster than LittleCMS and exact. The result is null when one of the profiles holds
/// more.
std::unique_ptr<const TransformEngine> makeMatrixEngine(cmsHPROFILE source, cmsHPROFILE destination,
                                                        RenderingIntent intent);
