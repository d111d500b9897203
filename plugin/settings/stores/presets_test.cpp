/*
 * Checks saving, importing and restoring presets by what they leave in a real store. Each test
 * fills the store with small integer records, calls the preset functions and compares one text per
 * record, made of id, name and value, so that a wrong id fails the test as surely as a wrong
 * value.
 */
#include "settings/stores/presets.h"

#include <gmock/gmock.h>

#include "settings/stores/test_store.h"

namespace {

constexpr RecordType type{"Test"};

class Presets : public StoreTest {
 protected:
  std::vector<std::string> contents() const {
    std::vector<std::string> all;
    for (const std::int32_t id : store.recordIds(type)) {
      int value = 0;
      store.readRecord(type, id, value);
      all.push_back(std::to_string(id) + " " + store.getRecordName(type, id) + "=" + std::to_string(value));
    }
    return all;
  }
};

using testing::UnorderedElementsAre;

TEST_F(Presets, OneOfTheSameNameIsReplacedAndKeepsItsIdUnlessThatIsTheFactorys) {
  store.writeRecord(type, 3, 1, "Werk");
  EXPECT_TRUE(savePreset(store, type, "Eigen", bytesOfRecord(2)));
  EXPECT_TRUE(savePreset(store, type, "Eigen", bytesOfRecord(3)));
  EXPECT_TRUE(savePreset(store, type, "Werk", bytesOfRecord(4)));
  // The second "Eigen" replaces the first under 128. "Werk" had id 3, below the 128 where the
  // user's records begin, so it moves to 129 and 3 is gone.
  EXPECT_THAT(contents(), UnorderedElementsAre("128 Eigen=3", "129 Werk=4"));
}

TEST_F(Presets, ImportLeavesOutWhatIsRefusedAndNumbersNamesThatAreTaken) {
  const std::string longName(63, 'x');
  TemporaryFile otherFile("other.prf");
  TaggedRecordFile other;
  other.open(otherFile.path());
  other.writeRecord(type, 128, 5, "EIGEN");
  other.writeRecord(type, 129, std::int16_t(6), "Kurz");
  other.writeRecord(type, 130, 7, longName);
  store.writeRecord(type, 128, 1, "Eigen");
  store.writeRecord(type, 129, 2, longName);

  EXPECT_TRUE(importPresets(other, store, type, [](const RecordBytes& data) {
    return data.size() == sizeof(int) ? std::optional(data) : std::nullopt;
  }));
  // "Kurz" has two bytes, is refused and uses up no id. "EIGEN" clashes with "Eigen" and gets its
  // new id 130 as a suffix. The long name gives up 3 of its 63 characters to make room for "131".
  EXPECT_THAT(contents(), UnorderedElementsAre("128 Eigen=1", "129 " + longName + "=2", "130 EIGEN130=5",
                                               "131 " + longName.substr(3) + "131=7"));
}

TEST_F(Presets, ACopyBringsBackWhatWasChangedDeletedAndAdded) {
  store.writeRecord(type, 1, 1, "a");
  store.writeRecord(type, 2, 2, "b");
  const RecordsCopy copy(store, type);
  store.writeRecord(type, 1, 9, "a");
  store.deleteRecord(type, 2);
  store.writeRecord(type, 3, 3, "c");

  EXPECT_TRUE(copy.restore(store));
  EXPECT_THAT(contents(), UnorderedElementsAre("1 a=1", "2 b=2"));
}

}  // namespace
