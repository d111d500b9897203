/*
 * Holds the built-in presets as two constant tables, one for six sectors and one for twelve, and
 * hands out the table that fits a number of sectors. Each entry joins a hue, the Text of its name
 * and six values for that one sector. An entry's place in its table is its identity, so the order
 * is data just as the values are: inserting, removing or sorting entries would make stored ids
 * point at other presets. The tables use the same names but different places, so an id has a
 * meaning only together with its number of sectors.
 */
#include "colorcorrection/factory_sector_presets.h"

namespace {

using enum FactorySectorPreset::Hue;

// Has 72 entries, twelve for each hue, with the names 20000 to 20071 once each. The hues follow
// each other as the rows of a Cm6Grid do: red, green, blue, cyan, magenta, yellow. That isn't the
// order of their degrees (0, 120, 240, 180, 300, 60), so a search by hue can't halve the table.
// The name can't stand in for the place either: counted from 0, 20038 is at place 8 and 20008 at
// place 12, and in magenta 20029 comes before 20028.
constexpr FactorySectorPreset forSixSectors[] = {
    {red, 20000, {15, 0, 0, 0, 0, 0}},            // stärker
    {red, 20001, {-15, 0, 0, 0, 0, 0}},           // schwächer
    {red, 20002, {-15, 0, 0, 0, 15, 0}},          // Magenta mehr
    {red, 20003, {-15, 0, 0, 0, -15, 0}},         // Magenta weniger
    {red, 20004, {-25, 0, 0, -42, 0, 0}},         // heller
    {red, 20005, {0, 0, 0, 0, 0, 15}},            // wärmer
    {red, 20006, {0, 0, 0, 0, 15, 0}},            // kälter
    {red, 20007, {0, 0, 0, 15, 0, 0}},            // schmutziger
    {red, 20038, {-47, 0, 0, -94, 0, 0}},         // heller +
    {red, 20039, {-15, 0, 0, 0, 40, 0}},          // magenta ++
    {red, 20040, {15, 0, 0, -14, 0, 0}},          // stärker +
    {red, 20041, {23, 0, 0, -22, 4, 0}},          // stärker ++
    {green, 20008, {0, 35, 0, 0, 0, 0}},          // stärker
    {green, 20009, {0, 25, 0, 0, -35, 15}},       // stärker +
    {green, 20010, {0, -25, 0, 0, 0, 0}},         // schwächer
    {green, 20011, {0, 0, 0, 0, -35, 0}},         // heller
    {green, 20012, {0, 0, 0, 25, 0, -15}},        // kälter
    {green, 20013, {0, 0, 0, 0, 25, 0}},          // schmutziger
    {green, 20014, {0, 0, 0, -15, 0, 25}},        // wärmer
    {green, 20042, {0, 0, 0, -37, 0, 39}},        // wärmer +
    {green, 20043, {0, 0, 0, 0, -86, 32}},        // heller +
    {green, 20044, {0, 0, 0, 48, 0, -32}},        // kälter +
    {green, 20045, {0, 0, 0, 0, 44, 0}},          // farbloser +
    {green, 20046, {0, 46, 0, 0, -36, 20}},       // stärker ++
    {blue, 20015, {0, 0, 25, 0, 0, 0}},           // stärker
    {blue, 20016, {0, 0, 25, 0, 0, -35}},         // stärker +
    {blue, 20017, {0, 0, -25, 0, 0, 0}},          // schwächer
    {blue, 20018, {0, 0, 0, 0, 25, 0}},           // röter
    {blue, 20019, {0, 0, 0, 0, 0, -35}},          // heller
    {blue, 20020, {0, 0, 0, 0, -25, -25}},        // himmelblau
    {blue, 20047, {-40, 0, 0, 44, 0, 0}},         // zyan ++
    {blue, 20048, {0, 0, 0, -18, 45, 0}},         // roter +
    {blue, 20049, {0, 0, 0, 23, -33, -43}},       // himmelblau +
    {blue, 20050, {-20, 0, 0, 23, 0, 0}},         // zyan +
    {blue, 20051, {0, 0, -34, 0, 0, -67}},        // heller +
    {blue, 20052, {-8, 0, 38, 0, 0, -41}},        // stärker ++
    {cyan, 20021, {0, 0, 0, 25, 0, 0}},           // stärker
    {cyan, 20022, {0, 0, 0, 25, 0, -15}},         // stärker +
    {cyan, 20023, {0, 0, 0, -15, 0, 0}},          // schwächer
    {cyan, 20024, {0, 0, 0, 0, -15, -10}},        // heller
    {cyan, 20025, {0, 0, 0, 0, 0, 15}},           // grüner
    {cyan, 20053, {-21, 0, 0, 72, -15, -10}},     // heller +
    {cyan, 20054, {-22, 0, 41, -42, 1, 0}},       // blau ++
    {cyan, 20055, {18, 0, 0, -15, 0, 0}},         // farbloser +
    {cyan, 20056, {0, 0, -31, 0, 0, 39}},         // grüner ++
    {cyan, 20057, {0, 0, 0, 0, 0, 38}},           // grüner +
    {cyan, 20058, {-19, 0, 0, 25, 0, -15}},       // stärker ++
    {cyan, 20059, {0, 0, 21, -42, 1, 0}},         // blau +
    {magenta, 20026, {0, 0, 0, 0, 25, 0}},        // stärker
    {magenta, 20027, {0, 0, 0, -15, 25, 0}},      // stärker +
    {magenta, 20029, {0, 0, 0, 0, -15, 0}},       // schwächer
    {magenta, 20028, {0, 0, 0, -15, 25, -15}},    // heller
    {magenta, 20030, {0, 0, 0, 0, 0, 15}},        // wärmer
    {magenta, 20031, {0, 0, 0, 15, 0, 0}},        // schmutziger
    {magenta, 20060, {0, -22, 0, -15, 25, 0}},    // stärker ++
    {magenta, 20061, {0, 0, 0, 0, -32, 45}},      // wärmer ++
    {magenta, 20062, {0, 0, 0, 0, 0, 38}},        // wärmer +
    {magenta, 20063, {0, 17, 0, 0, -23, 0}},      // farbloser +
    {magenta, 20064, {0, -40, 0, -15, -3, -15}},  // heller +
    {magenta, 20065, {-25, 0, 0, 37, 0, 0}},      // schwächer +
    {yellow, 20032, {0, 0, 0, 0, 0, 25}},         // stärker
    {yellow, 20033, {0, 0, 0, -5, -15, 25}},      // stärker +
    {yellow, 20034, {0, 0, 0, 0, 0, -15}},        // schwächer
    {yellow, 20035, {0, 0, 0, -15, -15, 25}},     // heller
    {yellow, 20036, {0, 0, 0, 0, 15, 25}},        // röter
    {yellow, 20037, {0, 0, 0, 15, 0, 25}},        // grüner
    {yellow, 20066, {0, 0, 0, 29, 0, 25}},        // grüner +
    {yellow, 20067, {50, 0, 0, -12, 0, 0}},       // orange
    {yellow, 20068, {0, 0, 0, 0, 0, -38}},        // schwächer +
    {yellow, 20069, {0, 0, -25, -15, -15, 16}},   // heller +
    {yellow, 20070, {0, 0, 0, 0, 37, 25}},        // roter  +
    {yellow, 20071, {0, 0, -9, -5, -15, 25}},     // stärker ++
};

// Has 38 entries, with the names 20000 to 20037 once each, and follows the hues round the circle
// from red at 0 to magenta at 300. The groups differ in size: eight for red, seven for green, five
// for cyan and six for each of the others. All hues are multiples of 60, so the sectors halfway
// between them have no presets here. Where a name is in both tables the values agree, except for
// 20004, which has {-25, 0, 0, -42, 0, 0} for six sectors and {0, 0, 0, 0, -15, 0} here. A change
// to a shared preset therefore has to be made twice.
constexpr FactorySectorPreset forTwelveSectors[] = {
    {red, 20000, {15, 0, 0, 0, 0, 0}},          // stärker
    {red, 20001, {-15, 0, 0, 0, 0, 0}},         // schwächer
    {red, 20002, {-15, 0, 0, 0, 15, 0}},        // Magenta mehr
    {red, 20003, {-15, 0, 0, 0, -15, 0}},       // Magenta weniger
    {red, 20004, {0, 0, 0, 0, -15, 0}},         // heller
    {red, 20005, {0, 0, 0, 0, 0, 15}},          // wärmer
    {red, 20006, {0, 0, 0, 0, 15, 0}},          // kälter
    {red, 20007, {0, 0, 0, 15, 0, 0}},          // schmutziger
    {yellow, 20032, {0, 0, 0, 0, 0, 25}},       // stärker
    {yellow, 20033, {0, 0, 0, -5, -15, 25}},    // stärker +
    {yellow, 20034, {0, 0, 0, 0, 0, -15}},      // schwächer
    {yellow, 20035, {0, 0, 0, -15, -15, 25}},   // heller
    {yellow, 20036, {0, 0, 0, 0, 15, 25}},      // röter
    {yellow, 20037, {0, 0, 0, 15, 0, 25}},      // grüner
    {green, 20008, {0, 35, 0, 0, 0, 0}},        // stärker
    {green, 20009, {0, 25, 0, 0, -35, 15}},     // stärker +
    {green, 20010, {0, -25, 0, 0, 0, 0}},       // schwächer
    {green, 20011, {0, 0, 0, 0, -35, 0}},       // heller
    {green, 20012, {0, 0, 0, 25, 0, -15}},      // kälter
    {green, 20013, {0, 0, 0, 0, 25, 0}},        // schmutziger
    {green, 20014, {0, 0, 0, -15, 0, 25}},      // wärmer
    {cyan, 20021, {0, 0, 0, 25, 0, 0}},         // stärker
    {cyan, 20022, {0, 0, 0, 25, 0, -15}},       // stärker +
    {cyan, 20023, {0, 0, 0, -15, 0, 0}},        // schwächer
    {cyan, 20024, {0, 0, 0, 0, -15, -10}},      // heller
    {cyan, 20025, {0, 0, 0, 0, 0, 15}},         // grüner
    {blue, 20015, {0, 0, 25, 0, 0, 0}},         // stärker
    {blue, 20016, {0, 0, 25, 0, 0, -35}},       // stärker +
    {blue, 20017, {0, 0, -25, 0, 0, 0}},        // schwächer
    {blue, 20018, {0, 0, 0, 0, 25, 0}},         // röter
    {blue, 20019, {0, 0, 0, 0, 0, -35}},        // heller
    {blue, 20020, {0, 0, 0, 0, -25, -25}},      // himmelblau
    {magenta, 20026, {0, 0, 0, 0, 25, 0}},      // stärker
    {magenta, 20027, {0, 0, 0, -15, 25, 0}},    // stärker +
    {magenta, 20029, {0, 0, 0, 0, -15, 0}},     // schwächer
    {magenta, 20028, {0, 0, 0, -15, 25, -15}},  // heller
    {magenta, 20030, {0, 0, 0, 0, 0, 15}},      // wärmer
    {magenta, 20031, {0, 0, 0, 15, 0, 0}},      // schmutziger
};

}  // namespace

// The span looks straight into a constant table that lives as long as the program. Callers may
// keep it without owning or freeing anything, but can't change the entries through it. Its length
// depends on the argument, 72 or 38, so a place that is valid in one table may lie past the end of
// the other; place 40, for example, exists for six sectors but not for twelve.
std::span<const FactorySectorPreset> factorySectorPresets(int sectors) {
  // The array turns into a span that carries its length, so a table can grow at its end without
  // any change here.
  if (sectors == 6) return forSixSectors;
  // Every number other than 6 ends here, 0 and negative ones included. There is no empty result to
  // signal an unknown number, so a caller that needs to tell the difference must check before the
  // call.
  return forTwelveSectors;
}
