/*
 * Checks that both byte orders are honoured and that reads past the end throw.
 */
#include "platform/byte_reader.h"

#include <gtest/gtest.h>

namespace {

TEST(ByteReader, ReadsInTheByteOrderAndStopsAtTheEnd) {
  ByteWriter writer(ByteOrder::big);
  writer.u16(0x0102);
  writer.f64(-2.5);
  writer.characters("abc");
  const auto bytes = writer.take();

  ByteReader reader(bytes, ByteOrder::big);
  EXPECT_EQ(reader.u16(), 0x0102);
  EXPECT_EQ(reader.f64(), -2.5);
  EXPECT_EQ(reader.characters(3), "abc");
  EXPECT_THROW(reader.u8(), DataError);
  reader.seek(0);
  reader.setOrder(ByteOrder::little);
  EXPECT_EQ(reader.u16(), 0x0201);
  // Only 11 of the 13 bytes remain here, so the request fails, and it must leave the position
  // where it was.
  EXPECT_THROW(reader.bytes(bytes.size()), DataError);
  EXPECT_EQ(reader.position(), 2u);
  EXPECT_THROW(reader.seek(bytes.size() + 1), DataError);
}

}  // namespace
