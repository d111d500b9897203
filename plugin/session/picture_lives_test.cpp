#include <filesystem>
#include <map>
#include <random>
#include <set>

#include "platform/files/folders.h"
#include "session/test_session.h"

namespace {

namespace fs = std::filesystem;

/// Files are worked on, renamed, copied, exchanged, tagged and replaced, as users and their other programs do
/// it. The model knows which work each of them has to show.
class PictureLives : public SessionTest, public testing::WithParamInterface<unsigned> {
 protected:
  struct KnownFile {
    int content = 0, line = 0;  ///< Each copy has a line of its own.
    std::set<int> works = {};   ///< It shows one of these.
    bool wasOpen = false, isMoved = false, isRewritten = false;
  };
  static constexpr int contentCount = 5;

  PictureLives() {
    for (int i = 0; i < contentCount; ++i) putPicture("pool/" + std::to_string(i) + ".jpg", 60 + 6 * i);
    for (const char* folder : {"a", "b"}) EXPECT_TRUE(createFolderTree(at(folder)));
  }

  int pick(int count) { return int(random_() % unsigned(count)); }
  std::string pickName() {
    const char* const names[] = {"scan.jpg",    "a/scan.jpg",  "b/scan.jpg",
                                 "a/DSC_1.jpg", "a/DSC_2.jpg", "b/DSC_1.jpg"};
    return at(names[pick(std::size(names))]);
  }
  std::string contentPath(int content) const { return at("pool/" + std::to_string(content) + ".jpg"); }

  KnownFile newFile(int content) {
    KnownFile file{.content = content, .line = ++lineCount_, .works = {untouched_}};
    if (const auto known = history_.find(content); known != history_.end()) {
      file.works.clear();
      for (const auto& [line, work] : known->second) file.works.insert(work);
    }
    return file;
  }

  /// Nothing tells which copy a file is that has another name and was written anew.
  void forgetIfUnknowable(KnownFile& file) {
    if (file.wasOpen && file.isMoved && file.isRewritten) file = newFile(file.content);
  }

  void look(const std::string& path, std::optional<int> change = {}) {
    KnownFile& file = files_.at(path);
    ASSERT_EQ(session.openPicture(path).reason, "");
    session.keepPicture();
    auto& strength = session.frames().front().usmStrength;
    EXPECT_TRUE(file.works.contains(strength)) << path << " shows " << strength << " after" << story_;
    const int work = strength = std::int16_t(change.value_or(strength));
    file.works = {history_[file.content][file.line] = work};
    file.wasOpen = true;
    file.isMoved = file.isRewritten = false;
    for (auto& [other, copy] : files_)
      if (copy.content == file.content && !copy.wasOpen) copy.works.insert(work);
  }

  /// As another program adds a comment.
  void tag(const std::string& path) {
    std::string bytes = readTextFile(path).value();
    bytes.insert(2, std::string("\xFF\xFE\0\4xy", 6));
    put("tagged", bytes);
    fs::rename(at("tagged"), path);
    files_.at(path).isRewritten = true;
  }

  void exchange(const std::string& first, const std::string& second) {
    fs::rename(first, at("away"));
    fs::rename(second, first);
    fs::rename(at("away"), second);
    std::swap(files_.at(first), files_.at(second));
    for (const std::string& path : {first, second}) files_.at(path).isMoved = true;
  }

  void renameFolderForAWhile() {
    fs::rename(at("a"), at("c"));
    std::map<std::string, KnownFile> former = std::exchange(files_, {});
    const auto moved = [&](std::string path, char from, char to) {
      const std::size_t place = at("").size();
      if (path[place] == from && path[place + 1] == '/') path[place] = to;
      return path;
    };
    for (const auto& [path, file] : former) files_[moved(path, 'a', 'c')] = file;
    if (!files_.empty()) look(std::next(files_.begin(), pick(int(files_.size())))->first);
    fs::rename(at("c"), at("a"));
    former = std::exchange(files_, {});
    for (const auto& [path, file] : former) files_[moved(path, 'c', 'a')] = file;
  }

  void live() {
    enum Step {
      add,
      edit,
      editAgain,
      lookAt,
      move,
      copy,
      tagged,
      replace,
      overwrite,
      swapped,
      folder,
      stepCount
    };
    static const char* const names[] = {"add", "edit",    "edit",      "look", "move",  "copy",
                                        "tag", "replace", "overwrite", "swap", "folder"};
    const Step step = files_.empty() ? add : Step(pick(stepCount));
    const std::string target = pickName();
    const std::string path =
        files_.empty() ? target : std::next(files_.begin(), pick(int(files_.size())))->first;
    const int content = pick(contentCount);
    story_ += std::string("\n") + names[step] + ' ' + path + ' ' + target + ' ' + std::to_string(content);
    switch (step) {
      case add:
      case replace:
        fs::copy_file(contentPath(content), at("new"));
        fs::rename(at("new"), target);
        files_[target] = newFile(content);
        break;
      case overwrite:
        put(path.substr(at("").size()), readTextFile(contentPath(content)).value());
        files_[path] = newFile(content);
        break;
      case edit:
      case editAgain:
        look(path, ++work_);
        break;
      case lookAt:
        look(path);
        break;
      case move:
        if (path == target) break;
        fs::rename(path, target);
        files_[target] = std::exchange(files_[path], {});
        files_.erase(path);
        files_[target].isMoved = true;
        break;
      case copy:
        if (path == target) break;
        fs::remove(target);
        fs::copy_file(path, target);
        if (pick(2)) fs::last_write_time(target, fs::last_write_time(path));
        files_[target] = newFile(files_[path].content);
        break;
      case tagged:
        tag(path);
        break;
      case swapped:
        if (files_.contains(target) && path != target) exchange(path, target);
        break;
      case folder:
        renameFolderForAWhile();
        break;
      case stepCount:
        break;
    }
    for (auto& [each, file] : files_) forgetIfUnknowable(file);
  }

  std::mt19937 random_{GetParam()};
  std::map<std::string, KnownFile> files_;
  std::map<int, std::map<int, int>> history_;  ///< The last work of each line, by contents.
  const int untouched_ = session.frames().front().usmStrength;
  int lineCount_ = 0, work_ = 200;
  std::string story_;
};

TEST_P(PictureLives, EveryFileKeepsItsOwnWork) {
  for (int step = 0; step < 60 && !HasFailure(); ++step) live();
  for (const auto& [path, file] : std::map(files_))
    if (!HasFailure()) look(path);
}

INSTANTIATE_TEST_SUITE_P(Seeds, PictureLives, testing::Values(1U, 2U, 572U));

}  // namespace
