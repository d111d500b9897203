#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "platform/string_table.h"

enum class HelpKind { document = 1, movie = 2 };

/// A document or movie that a window offers.
struct HelpMenuEntry {
  HelpKind kind;
  std::string key;
  Text label = Text::none;
  bool hasVariants = false;  ///< there may be a simple form too
};

/// What the help button of a topic offers.
std::vector<HelpMenuEntry> helpOnTopic(int topic);

namespace help_topic {
inline constexpr int quickStart = 520, introduction = 572, hotFolders = 1592, profileEditor = 673;
}

/// Which file belongs to a key. None comes with the program: "Docs.xml" and "Movies.xml" list those that are
/// installed, in the folders that the configuration names as `path` of the sections `Documentation` and
/// `Movie`, or else beside the program.
class HelpLinks {
 public:
  HelpLinks();

  bool has(const std::string& key) const { return entries_.contains(key); }
  /// The result is empty when the key has no entry. The file need not exist.
  std::string path(HelpKind kind, const std::string& key) const;
  /// Where the file can be seen on the web, and where all can be had. The result is empty unless the
  /// configuration names a `server` in its section `Internet`.
  std::string webLink(HelpKind kind, const std::string& key) const;
  std::string installerLink(HelpKind kind) const;

 private:
  struct HelpLinkTexts {
    std::string fileName, webLink;
  };
  std::string loadList(std::string_view section, std::string_view listName);

  std::map<std::string, HelpLinkTexts> entries_;
  std::string documentFolder_, movieFolder_, server_;
};
