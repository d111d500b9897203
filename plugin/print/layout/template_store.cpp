#include "print/layout/template_store.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "print/layout/templates.h"

namespace {

struct BuiltInTemplate {
  Text folder, name;
  double width, height;
  std::vector<DoublePoint> corners = {{0, 0}};
};

const std::vector<BuiltInTemplate>& builtInTable() {
  using enum Text;
  static const std::vector<BuiltInTemplate> table{
      {pictureTextLayoutsFolder, templateTwoPictures, 120, 120, {{45, 10}, {45, 155}}},
      {pictureTextLayoutsFolder, templateThreeZigzag, 90, 90, {{110, 5}, {10, 95}, {110, 185}}},
      {pictureTextLayoutsFolder, templateFourCorners, 80, 80, {{10, 5}, {120, 5}, {10, 195}, {120, 195}}},
      {pictureTextLayoutsFolder, templateTwoAtTop, 70, 70, {{23, 30}, {122, 30}}},
      {pictureTextLayoutsFolder, templateTwoAtBottom, 70, 70, {{23, 190}, {122, 190}}},
      {pictureTextLayoutsFolder, templateOneAtTop, 120, 120, {{45, 15}}},
      {pictureTextLayoutsFolder, templateOneAtBottom, 120, 120, {{45, 155}}},
      {standardLayoutsFolder, templateTwoPictures, 120, 120, {{45, 15}, {45, 155}}},
      {standardLayoutsFolder, templateThreeZigzag, 90, 90, {{110, 10}, {10, 100}, {110, 190}}},
      {standardLayoutsFolder, templateFourCorners, 80, 80, {{10, 10}, {120, 10}, {10, 200}, {120, 200}}},
      {standardLayoutsFolder,
       templateFiveStar,
       80,
       80,
       {{10, 10}, {120, 10}, {65, 105}, {10, 200}, {120, 200}}},
      {standardLayoutsFolder,
       templateSixPictures,
       80,
       80,
       {{10, 10}, {120, 10}, {10, 105}, {120, 105}, {10, 200}, {120, 200}}},
      {standardLayoutsFolder, templateTwoAtTop, 70, 70, {{23, 30}, {122, 30}}},
      {standardLayoutsFolder, templateTwoAtBottom, 70, 70, {{23, 195}, {122, 195}}},
      {standardLayoutsFolder, templateOneAtTop, 120, 120, {{45, 15}}},
      {standardLayoutsFolder, templateOneAtBottom, 120, 120, {{45, 155}}},
      {portraitSizesFolder, photoSize13x18, 130, 180},
      {portraitSizesFolder, photoSize10x15, 100, 150},
      {portraitSizesFolder, photoSize9x13, 90, 130},
      {portraitSizesFolder, photoSize6x9, 60, 90},
      {portraitSizesFolder, photoSize4p5x6, 45, 60},
      {landscapeSizesFolder, photoSize18x13, 180, 130},
      {landscapeSizesFolder, photoSize15x10, 150, 100},
      {landscapeSizesFolder, photoSize13x9, 130, 90},
      {landscapeSizesFolder, photoSize9x6, 90, 60},
      {landscapeSizesFolder, photoSize6x4p5, 60, 45}};
  return table;
}

TemplateRecord recordOf(const BuiltInTemplate& builtIn) {
  const bool isSize =
      builtIn.folder == Text::portraitSizesFolder || builtIn.folder == Text::landscapeSizesFolder;
  TemplateRecord record{stringText(builtIn.name), 0, isSize ? photoSize : onReferencePage, isSize ? 0 : 210,
                        isSize ? 0 : 297,         {}};
  for (const auto [x, y] : builtIn.corners) {
    record.elements.push_back({{x, y, builtIn.width, builtIn.height}, 0, pictureCellKind, "", noBorders});
    if (builtIn.folder != Text::pictureTextLayoutsFolder) continue;
    constexpr double textGap = 5, textHeight = 10;
    record.elements.push_back(
        {{x, y + builtIn.height + textGap, builtIn.width, textHeight}, 0, textCellKind, "", noBorders});
  }
  return record;
}

std::string templateKey(Text folder, std::string name) {
  std::ranges::replace(name, '/', '-');
  return joinPath(stringText(folder), name + ".xml");
}

bool isHiddenKey(const std::string& key) {
  return key.starts_with('.') || key.find("/.") != std::string::npos;
}

/// The keys of the template files, down to `depth` levels of folders.
std::vector<std::string> templateFilesIn(const std::string& folder, int depth) {
  std::vector<std::string> keys;
  walkFolderTree(folder, depth, [&](const std::filesystem::directory_entry& entry) {
    std::error_code error;
    std::string key = entry.path().lexically_relative(folder);
    if (hasExtension(key, "xml") && !isHiddenKey(key) && entry.is_regular_file(error)) keys.push_back(key);
    return true;
  });
  return keys;
}

bool hasSoundNumbers(const TemplateRecord& record) {
  const auto isSound = [](const TemplateElement& cell) {
    constexpr double farthest = 1e5;
    const auto [x, y, width, height] = cell.box;
    return std::max({std::abs(x), std::abs(y), width, height}) <= farthest &&
           std::ranges::all_of(cell.borders, isSoundBorder);
  };
  return record.type >= onReferencePage && record.type <= photoSize && !record.elements.empty() &&
         std::ranges::all_of(record.elements, isSound);
}

std::optional<TemplateRecord> readTemplateFile(const std::string& path) {
  XmlDocument document;
  if (document.loadFile(path) != XmlResult::done) return std::nullopt;
  std::optional<TemplateRecord> record = getTemplate(document);
  if (!record || !hasSoundNumbers(*record)) return std::nullopt;
  if (record->nameId != 0) record->name = stringText(textWithId(record->nameId));
  if (record->name.empty()) record->name = splitPath(path).name;
  return record;
}

}  // namespace

std::string CblTemplateEntry::group() const {
  return getFolderOfPath(key);
}

bool CblTemplateEntry::isUsersOwn() const {
  return key.starts_with(stringText(Text::userTemplatesFolder) + '/');
}

std::vector<CblTemplateEntry> builtInTemplates() {
  std::vector<CblTemplateEntry> entries;
  for (const BuiltInTemplate& builtIn : builtInTable()) {
    entries.push_back({templateKey(builtIn.folder, stringText(builtIn.name)), recordOf(builtIn)});
  }
  return entries;
}

CblTemplateStore::CblTemplateStore(std::string folder) : folder_(std::move(folder)) {
  installBuiltIns();
  for (const std::string& key : templateFilesIn(folder_, 0)) {
    if (auto record = readTemplateFile(joinPath(folder_, key))) entries_.push_back({key, std::move(*record)});
  }
  sort();
}

const CblTemplateEntry* CblTemplateStore::findByKey(const std::string& key) const {
  const auto found = std::ranges::find(entries_, key, &CblTemplateEntry::key);
  return found == entries_.end() ? nullptr : &*found;
}

std::string CblTemplateStore::userKeyFor(const std::string& name) {
  const bool isUsable = isPlainFileName(name) && isPlainFileName(name + ".xml") && !name.starts_with('.');
  return isUsable ? templateKey(Text::userTemplatesFolder, name) : "";
}

bool CblTemplateStore::isTaken(const std::string& key) const {
  return fileExists(joinPath(folder_, key));
}

bool CblTemplateStore::addTemplate(const CblTemplateEntry& entry) {
  if (entry.record.elements.size() > mostTemplateElements || !writeTemplateFile(entry)) return false;
  std::erase_if(entries_, [&](const CblTemplateEntry& other) { return other.key == entry.key; });
  entries_.push_back(entry);
  sort();
  return true;
}

bool CblTemplateStore::removeByKey(const std::string& key) {
  const auto entry = std::ranges::find(entries_, key, &CblTemplateEntry::key);
  if (entry == entries_.end() || !entry->isUsersOwn()) return false;
  std::error_code error;
  std::filesystem::remove(joinPath(folder_, key), error);
  if (!error) entries_.erase(entry);
  return !error;
}

void CblTemplateStore::installBuiltIns() const {
  if (!createFolderTree(joinPath(folder_, stringText(Text::userTemplatesFolder)))) return;
  std::map<std::string, bool> isEmptyGroup;
  for (const CblTemplateEntry& entry : builtInTemplates()) {
    const auto [group, isFirst] = isEmptyGroup.try_emplace(entry.group());
    if (isFirst) group->second = templateFilesIn(joinPath(folder_, entry.group()), 1).empty();
    if (group->second) writeTemplateFile(entry);
  }
}

bool CblTemplateStore::writeTemplateFile(const CblTemplateEntry& entry) const {
  return createFolderTree(joinPath(folder_, entry.group())) &&
         putTemplate(entry.record).save(joinPath(folder_, entry.key)) == XmlResult::done;
}

void CblTemplateStore::sort() {
  std::ranges::sort(entries_, {}, [](const CblTemplateEntry& entry) {
    return std::pair(entry.group(), upperCaseText(entry.record.name));
  });
}
