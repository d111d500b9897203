#pragma once

/// Makes the compiled-in files available below ":/brightlane/". Call once at the start of every program
/// and library that uses them; a second call does no harm.
void registerResources();
