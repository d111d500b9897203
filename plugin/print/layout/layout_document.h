#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/progress.h"
#include "print/layout/layout.h"
#include "settings/stores/record_store.h"

PrintLayout storedLayoutOf(const Layout& layout);
/// Every number is checked. What has no sound place or size is left out, and partners that don't name each
/// other are parted.
Layout layoutOf(const PrintLayout& stored);

/// Tells the user what the layout has too many of for its document to be read again. It is empty when all
/// fits.
std::string whyTooLargeToStore(const Layout& layout);

/// Marks the pictures that stand there now, and names those files that had another one before.
std::vector<std::string> renewMarks(Layout& layout, const Progress& progress = {});

/// Pictures that were renamed since the document was saved are named anew, as `imagefiles` finds them.
void findRenamedPictures(Layout& layout, const std::string& document = {});

// Files. These throw `WorkFailed`, and then a file that stood at the path is as it was.

void saveLayoutDocument(const Layout& layout, const std::string& path);
/// The pictures are named by their copies, which stand in the document's folder.
void saveExportedLayoutDocument(const Layout& layout, const std::string& path,
                                std::span<const PictureCopy> copies);
Layout loadLayoutDocument(const std::string& path);

// The layout that the print dialog keeps between openings.

Layout loadKeptLayout(const TaggedRecordFile& appStore);
bool saveKeptLayout(TaggedRecordFile& appStore, const Layout& layout);
void followInKeptLayout(TaggedRecordFile& appStore, std::span<const FiledPicture> changes);
