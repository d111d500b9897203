/*
 * Checks how stored records are listed and how the delete dialog treats them, using a store that
 * the fixture fills with six records. The dialog runs until it is closed, so the dialog tests hand
 * over their clicks beforehand through whenDialogOpens, and a nested call does the same for the
 * message that a click brings up. What is left in the store is checked after the dialog has
 * returned.
 */
#include "settings/ui/record_lists.h"

#include <gmock/gmock.h>

#include <QListWidget>

#include "platform/files/test_files.h"
#include "settings/stores/test_store.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

using testing::ElementsAre;

// The ids lie on both sides of 128 and aren't written in order, two records share a name and two
// differ only in case, so filtering, grouping and sorting each show in the result.
class RecordLists : public StoreTest {
 protected:
  RecordLists() {
    for (const auto& [id, name] : std::initializer_list<std::pair<int, const char*>>{{130, "Neg B"},
                                                                                     {5, "Neg Fest"},
                                                                                     {129, "Pos C"},
                                                                                     {131, "Neg A"},
                                                                                     {132, "Neg A"},
                                                                                     {133, "neg b"}}) {
      EXPECT_TRUE(store.writeRecord("NgFm", id, {}, name));
    }
  }
};

TEST_F(RecordLists, AreFilteredGroupedAndSorted) {
  // The prefix is matched with its case, which leaves out "neg b" as well as "Pos C", and it is
  // cut from the names shown. Groups come before names, so "Fest" precedes "A", and equal names
  // follow their ids.
  const RecordListing listing{.secondGroupFrom = 128, .prefixes = {"Neg "}, .isSorted = true};
  EXPECT_THAT(listRecords(store, "NgFm", listing),
              ElementsAre(ListedRecord{5, "Fest"}, ListedRecord{131, "A", true}, ListedRecord{132, "A", true},
                          ListedRecord{130, "B", true}));
}

TEST_F(RecordLists, DeleteWhatIsSelectedAndNotUsed) {
  whenDialogOpens([](CblDialog& dialog) {
    auto* list = item<QListWidget>(dialog, 1471);
    EXPECT_EQ(list->count(), 5);
    EXPECT_FALSE(item<QWidget>(dialog, 1469)->isEnabled());
    // Sorting ignores case here, so row 1 is 132, the second "Neg A", and row 4 is 129, which is
    // in use and has to stay.
    for (int row : {1, 4}) list->item(row)->setSelected(true);
    whenDialogOpens([](CblDialog& alert) { alert.sendCommand(2); });
    click(dialog, 1469);
    EXPECT_EQ(list->count(), 4);
    click(dialog, 1470);
  });
  DeletableRecords records{"NgFm"};
  records.listing.lowestId = 128;
  records.listing.isSorted = true;
  records.usedIds = {129};
  runDeleteRecordsDialog(nullptr, "Film löschen", store, records);
  EXPECT_THAT(store.recordIds("NgFm"), testing::UnorderedElementsAre(5, 129, 130, 131, 133))
      << "not the other \"Neg A\"";
}

TEST_F(RecordLists, SayWhenNothingCanBeDeleted) {
  bool wasTold = false;
  whenDialogOpens([&](CblDialog& dialog) {
    auto* list = item<QListWidget>(dialog, 1471);
    list->item(0)->setSelected(true);
    whenDialogOpens([&](CblDialog& alert) {
      wasTold = true;
      alert.sendCommand(2);
    });
    {
      // The disk is full only during the click. The row must stay in the list because its record
      // is still in the store.
      const FullDisk full(1);
      click(dialog, 1469);
    }
    EXPECT_EQ(list->count(), 6);
    click(dialog, 1470);
  });
  runDeleteRecordsDialog(nullptr, "Film löschen", store, {"NgFm"});
  EXPECT_TRUE(wasTold);
  EXPECT_EQ(store.countRecords("NgFm"), 6);
}

}  // namespace
