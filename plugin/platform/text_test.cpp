#include "platform/text.h"

#include <gtest/gtest.h>

#include "platform/files/paths.h"
#include "platform/record_text.h"

namespace {

TEST(Text, ReadsForeignBytesAsUtf8OrWindows1252) {
  EXPECT_EQ(textFromBytes("Schärfe €"), "Schärfe €");
  EXPECT_EQ(textFromBytes("Sch\xE4rfe \x80 \x84x\x93"), "Schärfe € „x“");
  EXPECT_EQ(textFromBytes("\xC0\x80"), "À€");  // not the shortest form, so not UTF-8
}

TEST(Text, CutsBetweenCharacters) {
  for (const auto& [size, cut] : {std::pair{0, ""}, {1, "a"}, {2, "a"}, {3, "aä"}, {5, "aä"}, {6, "aä€"}}) {
    EXPECT_EQ(fittingText("aä€", static_cast<std::size_t>(size)), cut) << size;
  }
}

TEST(Text, FieldsOfRecordsKeepWholeCharacters) {
  char field[6] = {'x', 'x', 'x', 'x', 'x', 'x'};
  textToField("abcdä", field);
  EXPECT_EQ(std::string(field, 6), std::string("abcd\0\0", 6));
  EXPECT_FALSE(wholeTextToField("/a/b/c", field));
  EXPECT_EQ(textFromField(field), "abcd");
  EXPECT_TRUE(wholeTextToField("/a/b/", field));
  EXPECT_EQ(textFromField(field), "/a/b/");
  const char full[4] = {'\xFC', 'b', 'e', 'r'};
  EXPECT_EQ(textFromField(full), "über");
}

TEST(Text, FieldsWithALengthByte) {
  char field[5];
  cStringToPascal("aäöü", field);
  EXPECT_EQ(std::string(field, 5), std::string("\3aä\0", 5));
  EXPECT_EQ(pascalToCString(field), "aä");
  const char tooLong[4] = {'\xFF', 'a', 'b', 'c'};
  EXPECT_EQ(pascalToCString(tooLong), "abc");
  char large[300];
  cStringToPascal(std::string(280, 'x'), large);
  EXPECT_EQ(pascalToCString(large), std::string(255, 'x'));
}

TEST(Text, FormatsAndParsesNumbers) {
  const std::tuple<double, int, const char*> formatted[] = {
      {3.14159, 2, "3.14"}, {0.25, 2, "0.25"}, {5, 2, "5.00"},      {0.125, 2, "0.13"},
      {2.5, 0, "3"},        {-2.5, 0, "-3"},   {40000, 0, "40000"}, {1234567890.5, 1, "1234567890.5"}};
  for (const auto& [value, decimals, text] : formatted) EXPECT_EQ(formatFixedPoint(value, decimals), text);

  const std::pair<const char*, double> parsed[] = {
      {"1,5", 1.5},     {"-0.05", -0.05}, {".5", 0.5}, {"+3", 3},  {"abc", 0},
      {"12.5cm", 12.5}, {"", 0},          {"-", 0},    {"inf", 0}, {"1234567890", 1234567890}};
  for (const auto& [text, value] : parsed) EXPECT_EQ(parseNumberText(text), value) << text;
}

TEST(Paths, AreTakenApartAndPutTogether) {
  const std::tuple<const char*, const char*, const char*, const char*, const char*> cases[] = {
      // path, folder with '/', name, extension, folder without '/'
      {"/a.b/name", "/a.b/", "name", "", "/a.b"},
      {"file.tif", "", "file", ".tif", ""},
      {"/a/.hidden", "/a/", ".hidden", "", "/a"},
      {"/a/b.c.tif", "/a/", "b.c", ".tif", "/a"},
      {"/a/", "/a/", "", "", "/a"},
      {"/b.tif", "/", "b", ".tif", "/"},
      {"/", "/", "", "", ""}};
  for (const auto& [path, folder, name, extension, plainFolder] : cases) {
    const PathParts parts = splitPath(path);
    EXPECT_EQ(parts.folder, folder);
    EXPECT_EQ(parts.name, name);
    EXPECT_EQ(parts.extension, extension);
    EXPECT_EQ(getFolderOfPath(path), plainFolder);
  }
  EXPECT_EQ(replacePathNameAndExt("/a/b.tif", "c", "jpg"), "/a/c.jpg");
  EXPECT_EQ(replacePathNameAndExt("/a/b.tif", "c.d", ".jpg"), "/a/c.d.jpg");
  EXPECT_EQ(joinPath("/a", "b"), "/a/b");
  EXPECT_EQ(joinPath("/a/", "b"), "/a/b");
  EXPECT_EQ(joinPath("", "b"), "");
  EXPECT_TRUE(hasExtension("photo.JPG", "jpg"));
  EXPECT_FALSE(hasExtension("jpg", "jpg"));
}

TEST(Paths, OnlyPlainNamesAreFileNames) {
  for (const char* name : {"Bild 1.tif", "..a", "Über.jpg"}) EXPECT_TRUE(isPlainFileName(name)) << name;
  for (const char* name : {"", ".", "..", "a/b", "..\\a", "a\nb"})
    EXPECT_FALSE(isPlainFileName(name)) << name;
  EXPECT_FALSE(isPlainFileName(std::string(256, 'a')));
}

}  // namespace
