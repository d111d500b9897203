#pragma once

constexpr double millimetresPerInch = 25.4, centimetresPerInch = 2.54;
