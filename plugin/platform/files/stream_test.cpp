#include "platform/files/stream.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

/// Both kinds of stream over the same contents must behave the same.
template <class Stream>
class Streams : public testing::Test {
 protected:
  Stream& open(std::string_view contents) {
    EXPECT_TRUE(writeTextFile(file_.path(), contents));
    stream_.setPath(file_.path());
    EXPECT_TRUE(stream_.openForReading("r+b"));
    return stream_;
  }

  TemporaryFile file_{"stream"};
  Stream stream_;
};
using BothStreams = testing::Types<CblFileStream, CblMemoryStream>;
TYPED_TEST_SUITE(Streams, BothStreams);

TYPED_TEST(Streams, DeliverEveryByteAndStayInside) {
  auto& stream = this->open("0123456789");
  char read[100] = {};
  EXPECT_EQ(stream.read(read, sizeof read), 10u);
  EXPECT_STREQ(read, "0123456789");
  EXPECT_TRUE(stream.atEnd());
  EXPECT_EQ(stream.seek(5, SeekFrom::end), 10);
  EXPECT_EQ(stream.seek(-4, SeekFrom::end), 6);
  EXPECT_EQ(stream.readByte(), '6');
  EXPECT_EQ(stream.seek(-30, SeekFrom::position), 0);
  EXPECT_EQ(stream.seek(30, SeekFrom::start), 10);
  EXPECT_EQ(stream.readByte(), 0);
}

TYPED_TEST(Streams, WriteOverAndBehindTheContents) {
  auto& stream = this->open("0123");
  stream.seek(2, SeekFrom::start);
  EXPECT_EQ(stream.write("abcd", 4), 4u);
  EXPECT_EQ(stream.size(), 6);
  stream.rewind();
  char read[7] = {};
  stream.read(read, 6);
  EXPECT_STREQ(read, "01abcd");
}

TYPED_TEST(Streams, ReadValuesInTheirByteOrder) {
  auto& stream = this->open(std::string_view("MM\x01\x02\x00\x00\x01\x00", 8));
  EXPECT_TRUE(stream.readByteOrderMark());
  stream.seek(2, SeekFrom::start);
  EXPECT_EQ(stream.readU16(), 0x0102);
  stream.setByteOrder(ByteOrder::little);
  stream.seek(2, SeekFrom::start);
  EXPECT_EQ(stream.readU16(), 0x0201);
}

TYPED_TEST(Streams, ThatAreClosedAnswerNothing) {
  auto& stream = this->open("0123");
  EXPECT_TRUE(stream.close());
  EXPECT_FALSE(stream.close());
  char read = 0;
  EXPECT_EQ(stream.read(&read, 1), 0u);
  EXPECT_EQ(stream.seek(0, SeekFrom::start), -1);
  EXPECT_EQ(stream.size(), 0);
  EXPECT_FALSE(stream.readByteOrderMark());

  for (const std::string& path : {temporaryFolder(), this->file_.path() + "missing"}) {
    stream.setPath(path);
    EXPECT_FALSE(stream.openForReading()) << path;
  }
}

TEST(Stream, IsFilledByWritingWhenItHasNoFile) {
  CblMemoryStream stream;
  ASSERT_TRUE(stream.openForReading());
  stream.write("abcd", 4);
  EXPECT_EQ(stream.size(), 4);
  EXPECT_EQ(CblMemoryStream({std::byte(7)}).readByte(), 7);
}

}  // namespace
