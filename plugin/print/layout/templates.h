#pragma once

#include <optional>

#include "print/layout/layout.h"
#include "print/layout/print_settings.h"
#include "settings/documents/print_template_document.h"

/// What the boxes of a template count in. A photo size has one box, which is repeated to fill the page.
enum TemplateKind : std::int16_t { onReferencePage = 1, inPercent, photoSize };
enum TemplateCellKind : std::int16_t { pictureCellKind = 1, textCellKind };

/// The cells on this paper, in millimetres. There are none of a photo size that doesn't fit.
std::vector<TemplateElement> templateCells(const TemplateRecord& record, const Paper& paper,
                                           const PrintDialogSettings& settings);

/// Tells whether the page has picture cells, and all stand where a template with these cells has put them.
bool standsAsPut(const LayoutPage& page, const std::vector<TemplateElement>& cells);

/// Replaces the page's cells and lets its pictures fall into them. What was typed into text cells moves on to
/// the new ones, or else stays as free text. A photo size that doesn't fit changes nothing and gives false.
bool applyTemplateToPage(Layout& layout, int page, const TemplateRecord& record, const Paper& paper,
                         const PrintDialogSettings& settings);

/// Each cell of the page, and each element without a cell, becomes a cell.
TemplateRecord pageToTemplate(const LayoutPage& page, const std::string& name, const Paper& paper);

/// Equal cells that fill the printable area; nothing when the margins leave no room for them.
std::optional<TemplateRecord> generateGridLayout(int columns, int rows, const Paper& paper, Point margins);
