#pragma once

#include <string>
#include <string_view>

// Some cameras write a small picture beside the camera file, under the same name: ".thm" for CRW, MRW and
// ORF, ".jpg" for RAW. Beside any camera file, other programs keep their edits in an ".xmp" file. Upper and
// lower case of the extensions are the same.

/// The sidecar that stands beside the picture; the path is empty when there is none.
std::string findSidecar(const std::string& picture);

/// The ".xmp" file beside a picture of any kind.
std::string findXmpFile(const std::string& picture);

/// Tells where `sidecar` belongs when its picture is called `picture`. It keeps its own extension.
std::string sidecarPathFor(std::string_view picture, std::string_view sidecar);
