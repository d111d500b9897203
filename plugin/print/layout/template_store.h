#pragma once

#include <string>
#include <vector>

#include "settings/documents/print_template_document.h"

struct CblTemplateEntry {
  std::string key;  ///< The file's path below the templates folder.
  TemplateRecord record;

  /// The folder below the templates folder; it is empty for a template that lies directly in it.
  std::string group() const;
  /// Only these can be deleted.
  bool isUsersOwn() const;
};

/// The templates that come with the program, with the keys that they are installed under.
std::vector<CblTemplateEntry> builtInTemplates();

/// The templates in a folder and all below it.
class CblTemplateStore {
 public:
  /// Writes each built-in set whose folder holds no template, and reads all files. Damaged ones are left out.
  explicit CblTemplateStore(std::string folder);

  /// They are sorted by folder, and in it by name.
  const std::vector<CblTemplateEntry>& entries() const { return entries_; }
  const CblTemplateEntry* findByKey(const std::string& key) const;

  /// The key of the user's template of this name; it is empty when the name can't be that of a file.
  static std::string userKeyFor(const std::string& name);
  /// Tells whether a file stands there, also one that can't be read.
  bool isTaken(const std::string& key) const;
  /// Writes the file, and replaces a template of the same key.
  [[nodiscard]] bool addTemplate(const CblTemplateEntry& entry);
  [[nodiscard]] bool removeByKey(const std::string& key);

 private:
  void installBuiltIns() const;
  bool writeTemplateFile(const CblTemplateEntry& entry) const;
  void sort();

  std::string folder_;
  std::vector<CblTemplateEntry> entries_;
};
