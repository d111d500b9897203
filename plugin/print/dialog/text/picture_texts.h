#pragma once

#include "print/dialog/canvas/page_canvas.h"
#include "print/ui/text/text_properties_dialog.h"

/// Gives what differs `before` and `after` to the captions of the scope's pictures, and never to a free text.
/// With `fillsEmptyOnes`, pictures without a caption take all of it.
void applyTextPropertiesTo(Layout& layout, const PageText& before, const PageText& after, TextScope scope,
                           bool fillsEmptyOnes = false);

/// Opens the dialog for the text of the selected element, or for the captions of several pictures. The page
/// shows each change, and all of them are one step of Undo.
void editImageText(LayoutEditor& editor, CblPageCanvas& canvas, TaggedRecordFile& appStore, bool forSeveral);
