/*
 * Tests the record file from the single byte up to several processes. Most tests change a store,
 * often close and open it again, and compare what comes back. Others compare the file itself with
 * the expected layout, build damaged files by hand, let the disk run full at chosen places or kill
 * a writing process. Together they pin down that a change arrives whole or not at all, that ids
 * aren't given out twice and that a damaged file is kept aside.
 */
#include "settings/stores/record_store.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <thread>

#include "platform/byte_reader.h"
#include "platform/files/test_files.h"
#include "settings/stores/open_in_turn.h"
#include "settings/stores/string_list_record.h"
#include "settings/stores/test_store.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::size_t directorySize = 20'000;

// The zero that ends a literal isn't included, so "old" gives 3 bytes.
std::vector<std::byte> bytesOf(std::string_view text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

class RecordStore : public StoreTest {
 protected:
  // Closing waits for the disk and opening reads the file anew, so what is checked afterwards
  // comes from the file and not from memory.
  void reopen() {
    ASSERT_TRUE(store.close());
    ASSERT_EQ(store.open(file.path()), StoreStatus::open);
  }
};

TEST_F(RecordStore, HasItsFormat) {
  EXPECT_TRUE(store.writeRecord("MASK", 128, bytesOf("old"), "first"));
  EXPECT_TRUE(store.writeRecord("Tab", -5, bytesOf("data"), "second"));
  EXPECT_TRUE(store.writeRecord("MASK", 128, bytesOf("newer"), "first"));
  ASSERT_TRUE(store.close());

  const auto written = readFile(file.path());
  ASSERT_TRUE(written);
  ASSERT_EQ(written->size(), directorySize + 64 + 4 + 64 + 5);
  ByteReader reader(*written);
  const auto expectEntry = [&](std::uint32_t used, std::string_view type, int id, int offset, int size) {
    EXPECT_EQ(reader.u32(), used);
    EXPECT_EQ(reader.characters(4), type);
    EXPECT_EQ(reader.i32(), id);
    EXPECT_EQ(reader.i32(), offset);
    EXPECT_EQ(reader.i32(), size);
  };
  // The second "MASK" 128 took over the first directory entry, but its data went behind "Tab":
  // 20,000 + 68 = 20,068, with 64 + 5 = 69 bytes. "Tab" itself is filled up with a blank.
  expectEntry(1, "MASK", 128, 20'068, 69);
  expectEntry(1, "Tab ", -5, 20'000, 68);
  expectEntry(0, "????", 0, 0, 0);
  reader.seek(directorySize);
  EXPECT_EQ(reader.characters(7), std::string_view("second\0", 7));
  reader.seek(directorySize + 64);
  EXPECT_EQ(reader.characters(4), "data");
}

TEST_F(RecordStore, FindsRecordsAgain) {
  // The "ä" takes two bytes and would end at byte 64, one more than a name can have. It is dropped
  // whole, which leaves 62 letters.
  const std::string longName = std::string(62, 'x') + "ä and more";
  EXPECT_EQ(store.nextRecordId("Set1"), 128);
  EXPECT_TRUE(store.writeRecord("Set1", 300, bytesOf("a"), "Preset Grün"));
  EXPECT_TRUE(store.writeRecord("Set1", 129, bytesOf("bc"), longName));
  EXPECT_TRUE(store.writeRecord("Set1", 0, {}, "Preset B"));
  EXPECT_TRUE(store.writeRecord("set1", 900, {}, "another type"));
  reopen();

  // The order is that of the directory, here the order of writing, and not that of the ids.
  EXPECT_THAT(store.recordIds("Set1"), ElementsAre(300, 129, 0));
  EXPECT_EQ(store.nextRecordId("Set1"), 301);
  // The floor lies above each existing id and decides alone.
  EXPECT_EQ(store.nextRecordIdFrom("Set1", 2501), 2502);
  EXPECT_EQ(store.findFreeRecordId("Set1", 128, 256), 128);
  EXPECT_EQ(store.findFreeRecordId("Set1", 129, 130), std::nullopt);
  EXPECT_EQ(store.findRecordByName("Set1", "Preset Grün"), 300);
  EXPECT_EQ(store.findRecordByName("Set1", "preset grün"), std::nullopt);
  EXPECT_EQ(store.getRecordName("Set1", 129), std::string(62, 'x'));
  // The full name is cut like the stored one before they are compared.
  EXPECT_EQ(store.findRecordByName("Set1", longName), 129);
  EXPECT_EQ(store.readRecord("Set1", 129), bytesOf("bc"));
  EXPECT_EQ(store.getRecordSize("Set1", 0), 0u);

  std::uint16_t value = 7;
  EXPECT_FALSE(store.readRecord("Set1", 300, value)) << "has another size";
  EXPECT_EQ(value, 7);
  EXPECT_TRUE(store.readRecord("Set1", 129, value));
  // The record holds the bytes "bc", and the first one is the low byte of the number.
  EXPECT_EQ(value, 'b' | 'c' << 8);
}

TEST_F(RecordStore, DeletesOnlyWhatIsNamed) {
  for (int id : {-1, 0, 1, 128, 200}) EXPECT_TRUE(store.writeRecord("A", id, {}, ""));
  EXPECT_TRUE(store.writeRecord("B", 128, {}, ""));
  EXPECT_TRUE(store.deleteRecord("A", 0));
  EXPECT_FALSE(store.deleteRecord("A", 0));
  EXPECT_THAT(store.recordIds("A"), ElementsAre(-1, 1, 128, 200));
  EXPECT_TRUE(store.deleteRecordsInIdRange("A", 128, 0));
  EXPECT_THAT(store.recordIds("A"), ElementsAre(-1, 1));
  // Without bounds the negative id goes too.
  EXPECT_TRUE(store.deleteRecordsInIdRange("A"));
  reopen();
  EXPECT_EQ(store.countRecords("A"), 0);
  EXPECT_EQ(store.countRecords("B"), 1);
}

// Deleting 129 needs no trace, as 130 is still known, while 130 and 2000 are remembered in free
// entries. Hence 2001 is next, and 131 when only ids below 2000 count.
TEST_F(RecordStore, NeverGivesAnIdTwice) {
  for (int id : {128, 129, 130, 2000}) EXPECT_TRUE(store.writeRecord("Set1", id, {}, ""));
  for (int id : {129, 130, 2000}) EXPECT_TRUE(store.deleteRecord("Set1", id));
  // These take unused entries, of which there are enough, so the remembered ids survive.
  for (int id = 0; id < 500; ++id) EXPECT_TRUE(store.writeRecord("other", id, {}, ""));
  reopen();
  EXPECT_EQ(store.nextRecordId("Set1"), 2001);
  EXPECT_EQ(store.nextRecordIdFrom("Set1", 127, 2000), 131);
  EXPECT_THAT(store.recordIds("Set1"), ElementsAre(128));
}

TEST_F(RecordStore, IsFullAtThousandRecords) {
  // Joins the thousand records into one write.
  TaggedRecordFile::Changes changes(store);
  for (int id = 0; id < 1000; ++id) EXPECT_TRUE(store.writeRecord("Frm", id, id, ""));
  EXPECT_TRUE(changes.save());
  EXPECT_FALSE(store.writeRecord("Frm", 1000, 1000, ""));
  // A full store still takes a record that replaces another, because the old entry is freed before
  // one is looked for.
  EXPECT_TRUE(store.writeRecord("Frm", 500, -1, ""));
  int value = 0;
  EXPECT_TRUE(store.readRecord("Frm", 500, value));
  EXPECT_EQ(value, -1);
  EXPECT_EQ(store.countRecords("Frm"), 1000);
}

// The inner group is saved, but only into the outer one. The dropped group brings record 2 back,
// and the end of the outer group, which wasn't saved, removes 2 and restores 1.
TEST_F(RecordStore, UndoesUnsavedChanges) {
  EXPECT_TRUE(store.writeRecord("A", 1, 1, "kept"));
  {
    TaggedRecordFile::Changes outer(store);
    EXPECT_TRUE(store.deleteRecord("A", 1));
    {
      TaggedRecordFile::Changes inner(store);
      EXPECT_TRUE(store.writeRecord("A", 2, 2, ""));
      EXPECT_TRUE(inner.save());
    }
    {
      TaggedRecordFile::Changes dropped(store);
      EXPECT_TRUE(store.deleteRecord("A", 2));
    }
    EXPECT_THAT(store.recordIds("A"), ElementsAre(2));
  }
  EXPECT_THAT(store.recordIds("A"), ElementsAre(1));
  reopen();
  EXPECT_EQ(store.getRecordName("A", 1), "kept");
}

/// The window goes on while tasks wait for the disk.
TEST_F(RecordStore, IsSavedAgainWhileOtherThreadsWaitForTheDisk) {
  // The threads keep calling `wait` on the store while it is written 40 times. At the end their
  // destructors ask them to stop and join them, before the store itself goes away.
  std::vector<std::jthread> waiting(16);
  for (std::jthread& thread : waiting)
    thread = std::jthread([this](const std::stop_token& end) {
      while (!end.stop_requested()) EXPECT_TRUE(store.wait());
    });
  for (int value = 0; value < 40; ++value) EXPECT_TRUE(store.writeRecord("A", 1, value, "") && store.wait());
}

TEST_F(RecordStore, LetsOneInstanceWrite) {
  EXPECT_TRUE(store.writeRecord("A", 1, 1, ""));
  reopen();
  TaggedRecordFile second;
  EXPECT_EQ(second.open(file.path()), StoreStatus::inUse);
  EXPECT_THAT(second.holder(), testing::HasSubstr(std::to_string(getpid())));
  // A refused `open` leaves the second store closed, so it has no records and takes no changes.
  EXPECT_FALSE(second.writeRecord("A", 2, 2, ""));

  ASSERT_EQ(second.openForReading(file.path()), StoreStatus::open);
  EXPECT_EQ(second.countRecords("A"), 1);
  // Reading takes no lock, and without one `save` refuses. The change made in memory is undone, so
  // the count below stays 1.
  EXPECT_FALSE(second.writeRecord("A", 2, 2, ""));
  EXPECT_FALSE(second.deleteRecord("A", 1));
  EXPECT_EQ(second.countRecords("A"), 1);

  // Gives the file up after 30 milliseconds, while `openInTurn` is already trying to get it.
  const std::jthread closing([this] {
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    store.close();
  });
  EXPECT_EQ(openInTurn(second, file.path(), std::chrono::minutes(1)), StoreStatus::open);
}

TEST_F(RecordStore, KeepsTheOldStateWhenAnyWriteFails) {
  const std::vector<std::byte> old(3000, std::byte(1)), large(5000, std::byte(2));
  EXPECT_TRUE(store.writeRecord("A", 1, old, "old"));
  EXPECT_TRUE(store.writeRecord("A", 2, old, "old"));
  // Directory, names and data of both records: 20,000 + 2 * 5,064 = 30,128 bytes.
  const rlim_t needed = directorySize + 2 * (64 + large.size());
  // The room ends before the first byte, one byte short of the directory, inside the first record,
  // right behind it at 20,000 + 5,064, and one byte before the end. The size that suffices comes
  // last, because after it the old records are gone.
  for (const rlim_t room : {rlim_t(0), rlim_t(19'999), rlim_t(20'100), rlim_t(25'064), needed - 1, needed}) {
    bool isSaved = false;
    {
      // Stands before `changes` and so outlives it: the undoing happens while the disk is still
      // full. `reopen` comes after the block, when there is room again.
      const FullDisk disk(room);
      TaggedRecordFile::Changes changes(store);
      EXPECT_TRUE(store.writeRecord("A", 1, large, "new"));
      EXPECT_TRUE(store.writeRecord("A", 2, large, "new"));
      isSaved = changes.save();
    }
    EXPECT_EQ(isSaved, room == needed);
    reopen();
    for (int id : {1, 2}) {
      EXPECT_EQ(store.readRecord("A", id), isSaved ? large : old) << room;
      EXPECT_EQ(store.getRecordName("A", id), isSaved ? "new" : "old");
    }
  }
}

// Each generation writes its number to record 2 and to record 0 or 1 by turns, in one group.
// Generation 7 writes 7 to records 1 and 2; if only half of it had arrived, record 2 would say 7
// and record 1 still 5.
TEST_F(RecordStore, SurvivesAKill) {
  // The child opens the same file and needs the lock.
  ASSERT_TRUE(store.close());
  // Kills after 1, 5, 9 and so on up to 29 milliseconds to hit different moments of writing. Each
  // round goes on with the file that the last one left.
  for (int delay = 1; delay < 30; delay += 4) {
    const pid_t writer = fork();
    if (writer == 0) {
      TaggedRecordFile killed;
      killed.open(file.path());
      for (int generation = 0;; ++generation) {
        TaggedRecordFile::Changes changes(killed);
        killed.writeRecord("A", generation % 2, generation, "");
        killed.writeRecord("A", 2, generation, "");
        (void)changes.save();
      }
    }
    usleep(static_cast<useconds_t>(delay) * 1000);
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);

    ASSERT_EQ(store.open(file.path()), StoreStatus::open);
    int last = 0, generation = 0;
    // The first kill may come before anything was saved, and then there is nothing to compare.
    if (store.readRecord("A", 2, last)) {
      EXPECT_TRUE(store.readRecord("A", last % 2, generation));
      EXPECT_EQ(generation, last);
    }
    ASSERT_TRUE(store.close());
  }
}

struct DamagedEntry {
  const char* what;
  int offset, size;
};

// The sound record fills 20,008 to 20,076 and the file ends at 20,144. Each damage breaks one rule
// against this layout: 20,077 + 68 passes the end by one byte, 63 is one less than a name, and the
// last two overlap the sound record from either side.
TEST(DamagedRecordStore, LosesNoSoundRecord) {
  constexpr DamagedEntry damages[] = {
      {"before the records", 100, 68},       {"negative offset", -1, 68},
      {"beyond the end", 20'077, 68},        {"too large", 20'076, 0x7FFFFFFF},
      {"smaller than a name", 20'076, 63},   {"negative size", 20'076, -1},
      {"inside another record", 20'020, 64}, {"around another record", 20'000, 144}};
  for (const DamagedEntry& damage : damages) {
    ByteWriter contents;
    const auto putEntry = [&](int id, int offset, int size) {
      contents.u32(1);
      contents.characters("MASK");
      contents.i32(id);
      contents.i32(offset);
      contents.i32(size);
    };
    // The damaged entry stands first in the directory, so the sound one can't win merely by being
    // read earlier.
    putEntry(2, damage.offset, damage.size);
    putEntry(1, 20'008, 68);
    contents.zeros(directorySize + 8 - contents.size());
    contents.characters(std::string(64, 'n'));
    contents.characters("data");
    contents.zeros(68);
    const TemporaryFile file("damaged.prf");
    ASSERT_TRUE(writeFile(file.path(), contents.written()));

    TaggedRecordFile store;
    // Looking at the file must neither change it nor make a copy; the comparison at the end would
    // show a change.
    ASSERT_EQ(store.openForReading(file.path()), StoreStatus::open);
    EXPECT_EQ(store.readRecord("MASK", 1), bytesOf("data")) << damage.what;
    ASSERT_EQ(store.open(file.path()), StoreStatus::open);
    EXPECT_THAT(store.recordIds("MASK"), ElementsAre(1)) << damage.what;
    EXPECT_EQ(store.readRecord("MASK", 1), bytesOf("data"));
    EXPECT_EQ(store.getRecordName("MASK", 1), std::string(64, 'n'));
    // The old file is copied aside by the first write, not by opening.
    EXPECT_TRUE(store.writeRecord("MASK", 3, {}, ""));
    ASSERT_TRUE(store.close());
    EXPECT_EQ(readFile(file.path() + ".damaged"), contents.written()) << "the old file is kept aside";
  }
}

TEST(DamagedRecordStore, KeepsAShortFileAside) {
  const TemporaryFile file("short.prf");
  // These 14 bytes are no directory, but they aren't an empty file either, so they must not be
  // lost.
  ASSERT_TRUE(writeTextFile(file.path(), "something else"));
  TaggedRecordFile store;
  ASSERT_EQ(store.open(file.path()), StoreStatus::open);
  EXPECT_TRUE(store.writeRecord("A", 1, 1, ""));
  ASSERT_TRUE(store.close());
  EXPECT_EQ(readTextFile(file.path() + ".damaged"), "something else");
}

TEST_F(RecordStore, CopiesToAnotherStore) {
  const TemporaryFile otherFile("other.prf");
  TaggedRecordFile other;
  ASSERT_EQ(other.open(otherFile.path()), StoreStatus::open);
  for (int id : {128, 2501, 3000}) EXPECT_TRUE(store.writeRecord("NgFm", id, id, std::to_string(id)));
  EXPECT_TRUE(other.writeRecord("NgFm", 128, 0, "own"));

  // Starts at 2501 with no upper bound, so 128 isn't copied and the target keeps its own record of
  // that id.
  EXPECT_TRUE(copyRecordsInIdRange(store, other, "NgFm", 2501, 0));
  EXPECT_THAT(other.recordIds("NgFm"), ElementsAre(128, 2501, 3000));
  EXPECT_EQ(other.getRecordName("NgFm", 128), "own");
}

TEST_F(RecordStore, HoldsListsOfTexts) {
  EXPECT_TRUE(writeStringListRecord(store, 1, {"a", "b"}, "source"));
  EXPECT_TRUE(writeStringListRecord(store, 2, {"c", "", "a"}, ""));
  EXPECT_THAT(readStringListRecord(store, 2), ElementsAre("c", "", "a"));

  EXPECT_TRUE(mergeStringListRecords(store, 1, store, 2));
  // "a" stands in both lists and appears once in the result, which goes to record 2 under the name
  // of record 1.
  EXPECT_THAT(readStringListRecord(store, 2), ElementsAre("", "c", "b", "a"));
  EXPECT_EQ(store.getRecordName("STR#", 2), "source");

  // The length 8 is given because the text has a zero inside. The record ends in the middle of a
  // text, and "tw" is still read as far as it goes.
  EXPECT_TRUE(store.writeRecord("STR#", 3,
                                bytesOf(std::string_view("\xff\x7f"
                                                         "one\0tw",
                                                         8)),
                                "cut off"));
  EXPECT_THAT(readStringListRecord(store, 3), ElementsAre("one", "tw"));
  EXPECT_TRUE(store.writeRecord("STR#", 4, bytesOf("x"), "too short"));
  EXPECT_THAT(readStringListRecord(store, 4), IsEmpty());
}

using StoreFolder = FolderTest;

TEST_F(StoreFolder, IsSweptOfWhatKilledProgramsLeft) {
  const std::string left = abandonedNameBeside(at("store.prf"));
  std::ofstream(left) << "x";
  // The sweeping is part of `open`, so opening and dropping a store at once is enough.
  EXPECT_EQ(TaggedRecordFile().open(at("store.prf")), StoreStatus::open);
  EXPECT_FALSE(fileExists(left));
}

}  // namespace
