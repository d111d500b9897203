#include "settings/ui/channel_buttons.h"

#include <gtest/gtest.h>

#include <QAbstractButton>

#include "widgets/dialog_items.h"

namespace {

TEST(ChannelButtons, ShowTheColoursAndWhatIsSelected) {
  const CblDialog dialog(nullptr, "",
                         row({toolButton(1076, 0), toolButton(1077, 0), toolButton(1078, 0),
                              toolButton(1079, 0), toolButton(1080, 0), toolButton(1081, 0)}));
  for (bool isRgb : {true, false}) {
    for (int mode = 0; mode < 3; ++mode) {
      setChannelButtonImages(dialog, {.isRgb = isRgb, .selection = 4, .histogramMode = mode});
      for (int id = 1076; id <= 1081; ++id) {
        EXPECT_FALSE(item<QAbstractButton>(dialog, id)->icon().isNull()) << id;
        EXPECT_EQ(isItemChecked(dialog, id), id == 1079);
      }
    }
  }
}

}  // namespace
