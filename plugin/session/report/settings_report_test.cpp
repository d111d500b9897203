#include "session/report/settings_report.h"

#include <gmock/gmock.h>

#include "settings/frames/frame_defaults.h"
#include "settings/preferences.h"

using testing::HasSubstr;
using testing::Not;

TEST(StatisticsReport, LinesUpTheOptionsByCharacters) {
  PreferencesRecord preferences;
  preferences.Auto_Shadow = 20;
  preferences.Auto_MiddleFactor_Light = -15;
  preferences.CMS_Internal_to_Output = OutputColor::colorBlind;
  preferences.Auto_Lamp_Off_Active = true;
  const std::string report = writeSettingsReport(preferences, {});
  for (const char* line :
       {"    \r\n    Optionen\r\n    --------\r\n",
        "\n                         Allgemein:\r\n                         ---------\r\n",
        "\n    Helligkeit des Previews ausser:      Aus\r\n",
        "\n           Hochaufgelöster Preview:       1x\r\n", "Echtzeitkorrektur:       ja\r\n",
        "Tiefen auf:      80%\r\n", "Mittelfaktor hell:      -45\r\n", "Intern -> Ausgabe:      ???\r\n",
        "Standard Einstellungen:      ---\r\n", "Scanmodus:   Normal\r\n"}) {
    EXPECT_THAT(report, HasSubstr(line));
  }
  EXPECT_THAT(report, Not(HasSubstr("Blende")));
  const std::string scanner = writeSettingsReport(preferences, {.aperture = 4, .hasSwitchableLamp = true});
  EXPECT_THAT(scanner, HasSubstr("Blende:   <Auto>\r\n"));
  EXPECT_THAT(scanner, HasSubstr("ausschalten:       ja                 Minutenanzahl: 15\r\n"));
}

TEST(StatisticsReport, DescribesAFrame) {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {.imageWidth = 4, .imageHeight = 3}, true);
  frame.colorMode = FrameColorMode::oneChannel, frame.bitDepth = 1, frame.quarterTurns = 3;
  frame.filterMode = EblFilterMode::descreen, frame.inputScreen = 133;
  frame.selectiveKind = SelectiveKind::sixSectors, frame.cm6Gains = {1, 2, 0, 0, 0, 0, -7};
  frame.toneBlocks[0].midtones = 5, frame.toneBlocks[1].midtones = -3;
  const std::string report = writeFrameReport(frame, 2, {}, {}, ToneConditions());
  for (const std::string& line : std::vector<std::string>{
           "\r\n    Rahmen (2)\r\n    ----------\r\n", "Ausgabeformat:   Strich\r\n",
           "Schärfen (USM):     nein\r\n", "Entrasterung:       ja (Eingaberaster: 133)\r\n",
           "Drehen:       ja (270°)\r\n",
           "Selektivkorrektur:        1   -7    0    0    0    0\r\n" + std::string(39, ' ') + "    2    0",
           "12 % (X/Y):   32/ 32  32/ 32  32/ 32  32/ 32  (  12/ 12  12/ 12  12/ 12  12/ 12  )\r\n",
           " Mitten:       -3       0       0       5\r\n"}) {
    EXPECT_THAT(report, HasSubstr(line));
  }
  EXPECT_THAT(report, Not(HasSubstr("Stärke")));
}
