#pragma once

#include <array>

#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/ui/chart_painter.h"
#include "qtdialogs/profiling/ui/sheet.h"

/// This is the order on paper and in the editor.
constexpr std::array greyLevelsFromLight{GreyLevel::highlight, GreyLevel::midtone, GreyLevel::shadow};

const char* nameOfGreyLevel(GreyLevel level);

/// All three neutrality charts of the edit as it stands now, on one page.
Sheet commonChartSheet(const NeutralityEdit& edit, const QString& profileName);
Sheet singleChartSheet(const NeutralityEdit& edit, const QString& profileName, GreyLevel level);
