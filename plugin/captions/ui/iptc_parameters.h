#pragma once

#include <optional>

#include "imagefiles/tags/iptc_block.h"

class QWidget;
class TaggedRecordFile;

// A parameter file keeps a block for other pictures. These ask for the file, and tell the user of a failure.

void saveIptcParameters(QWidget* owner, const CblIptcBlock& block, TaggedRecordFile& appStore);
std::optional<CblIptcBlock> loadIptcParameters(QWidget* owner, TaggedRecordFile& appStore);
