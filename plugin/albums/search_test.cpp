#include "albums/search.h"

#include <filesystem>

#include "captions/test_captions.h"

namespace {

class Search : public PicturesTest {
 protected:
  /// The answer has the first letter of each hit's name.
  static std::string find(const SearchOrder& order) {
    std::string letters;
    Progress progress;
    searchPictures(order, progress, [&](const std::vector<SearchHit>& hits, const std::string&) {
      for (const SearchHit& hit : hits) letters += getFileNamePart(hit.path).front();
    });
    std::ranges::sort(letters);
    return letters;
  }
};

TEST_F(Search, MeetsTwelveConditions) {
  putPicture("root/a-hafen.jpg", "Hafen");
  putPicture("root/below/b.tif", "Am Hafen früh");
  putPicture("root/c.jpg", "Berg");
  put("root/d.jpg");
  put("root/e-hafen.txt");
  std::filesystem::create_directory_symlink(at("root"), at("root/below/loop"));

  struct Case {
    Comparison comparison;
    std::string name, byName, caption, byCaption;
  };
  using enum Comparison;
  for (const Case& row : {Case{contains, "HAFEN", "a", "hafen", "ab"}, Case{contains, "ü", "", "FRÜH", ""},
                          Case{beginsWith, "B", "b", "hafen", "a"}, Case{endsWith, ".JPG", "acd", "ERG", "c"},
                          Case{is, "c.JPG", "c", "HAFEN", "a"}, Case{isNot, "c.jpg", "abd", "hafen", "bc"},
                          Case{doesNotContain, "jpg", "b", "hafen", "c"}}) {
    EXPECT_EQ(find({.folder = at("root"), .name = {{row.comparison, row.name}}}), row.byName) << row.name;
    EXPECT_EQ(find({.folder = at("root"), .caption = {{row.comparison, row.caption}}}), row.byCaption)
        << row.caption;
  }
  EXPECT_EQ(find({at("root")}), "abcd");
  EXPECT_EQ(find({at("root"), {{endsWith, "tif"}}, {{contains, "hafen"}}}), "b");
}

}  // namespace
