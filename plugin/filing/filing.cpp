#include "filing/filing.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <functional>
#include <future>
#include <map>
#include <thread>
#include <unordered_set>
#include <utility>

#include "filing/file_errors.h"
#include "filing/file_in_transit.h"
#include "platform/files/disks.h"
#include "platform/files/file_stamp.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/plain_file.h"
#include "platform/files/unfinished_files.h"
#include "platform/text.h"

namespace {

/// So much goes to the disk together. More would delay the results, and use up the open files.
constexpr std::int64_t mostBytesTogether = 48 << 20;
constexpr std::size_t mostFilesTogether = 128;

/// By folder, the system's code that tells whether new names have reached the disk, or 0.
using FolderErrors = std::map<std::string, int>;

std::vector<std::string> sidecarsGoingAlong(const FilingOrder& order, const LeavesToo& leavesToo) {
  std::vector<std::string> sidecars = findSidecars(order.source, order.sidecars, leavesToo);
  std::erase_if(sidecars, [&](const std::string& sidecar) {
    return equalsIgnoringCase(sidecarPathFor(order.target, order.source, sidecar), order.target);
  });
  return sidecars;
}

/// What the orders of a run have in common.
class Surroundings {
 public:
  Surroundings(std::span<const FilingOrder> orders, const Progress& progress) {
    for (const FilingOrder& order : orders) {
      sources_.insert(order.source);
      targets_.insert(order.target);
      if (disks_.add(splitPath(order.target).folder) && order.sweepsFolder)
        sweepUnfinishedFilesBeside(order.target);
    }
    for (const FilingOrder& order : orders) {
      if (!progress.cancelled()) claimSidecars(order);
    }
  }

  /// What belongs to which picture is settled before the first one moves, since it may take a name beside the
  /// sidecar of another.
  std::vector<std::string> sidecarsOf(const FilingOrder& order) const {
    const auto found = sidecars_.find(&order);
    std::vector<std::string> sidecars = found == sidecars_.end() ? std::vector<std::string>() : found->second;
    std::erase_if(sidecars, [](const std::string& sidecar) { return !isNameTaken(sidecar); });
    return sidecars;
  }

  bool isTargetOfOne(const std::string& path) const { return targets_.contains(path); }
  void requireDisk(const std::string& target) const { disks_.require(splitPath(target).folder); }

 private:
  /// A sidecar may have an order of its own, or go along with an earlier picture.
  void claimSidecars(const FilingOrder& order) {
    const auto isLeaving = [this](const std::string& path) { return sources_.contains(path); };
    std::vector<std::string> sidecars = sidecarsGoingAlong(order, isLeaving);
    std::erase_if(sidecars, [&](const std::string& sidecar) {
      return isLeaving(sidecar) || !claimed_.insert(sidecar).second;
    });
    if (!sidecars.empty()) sidecars_.emplace(&order, std::move(sidecars));
  }

  std::unordered_set<std::string_view> sources_, targets_;
  std::unordered_set<std::string> claimed_;
  std::map<const FilingOrder*, std::vector<std::string>> sidecars_;
  KnownDisks disks_;
};

/// A program that never closes the file, though it writes no more, is given up.
void waitForWriters(const std::string& path, const FileInTransit::Report& report) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::milliseconds pause{100};
  constexpr std::chrono::minutes longestRest{1};
  auto stamp = readFileStamp(path);
  for (auto restsSince = Clock::now();
       isPerhapsArriving(PlainFile(path)) && Clock::now() - restsSince < longestRest;) {
    report(0, 1);
    std::this_thread::sleep_for(pause);
    if (const auto former = std::exchange(stamp, readFileStamp(path)); former != stamp)
      restsSince = Clock::now();
  }
}

/// One order in its three steps. Between them the disk is waited for, once for many pictures.
class PictureInTransit {
 public:
  PictureInTransit(const FilingOrder& order, const Surroundings& around)
      : order_(order), around_(around), picture_(order.source) {}

  /// Renames the picture, which ends its way, or else copies it without giving the copy a name.
  void begin(const FileInTransit::Report& report) {
    step([&] {
      report(0, 1);
      if (!isNameTaken(order_.source)) throw WorkFailed(describeFileError(ENOENT));
      isOver_ = standsThereAlready();
      if (isOver_) return;
      sidecarPaths_ = around_.sidecarsOf(order_);
      for (const std::string& sidecar : sidecarPaths_) sidecars_.emplace_back(sidecar);
      freeTarget();
      isOver_ = isMove() && takeNames();
      if (isOver_) return;
      mayLeave_ = isMove() && !order_.staysBesideCopy;
      if (order_.waitsForWriters) waitForWriters(order_.source, report);
      const std::string folder = splitPath(order_.target).folder + ".";
      picture_.copyInto(folder, isMove(), report);
      for (FileInTransit& sidecar : sidecars_)
        sidecar.copyInto(folder, isMove(), [](std::int64_t, std::int64_t) {});
    });
  }

  void nameCopies(const Progress& progress) {
    step([&] {
      progress.throwIfCancelled();
      takeNames();
    });
  }

  void end(const FolderErrors& errors) {
    step([&] {
      if (const int error = errors.at(splitPath(place()).folder); error != 0)
        throw WorkFailed(describeFileError(error));
      if (!mayLeave_) return;
      picture_.removeSource();
      // The picture has arrived. A sidecar that can't be removed stays as a spare.
      for (const FileInTransit& sidecar : sidecars_) (void)attempt([&] { sidecar.removeSource(); });
    });
    isOver_ = true;
  }

  void listCopies(std::vector<NewFile*>& copies) const {
    if (isOver_) return;
    if (picture_.copy()) copies.push_back(picture_.copy());
    for (const FileInTransit& sidecar : sidecars_)
      if (sidecar.copy()) copies.push_back(sidecar.copy());
  }

  bool isOver() const { return isOver_; }
  std::int64_t size() const { return picture_.size(); }
  std::size_t fileCount() const { return 1 + sidecars_.size(); }
  const std::string& place() const { return picture_.place(); }

  FiledPicture result() const {
    FiledPicture filed{.change = mayLeave_ ? FiledPicture::Change::moved : FiledPicture::Change::copied,
                       .source = order_.source,
                       .outcome = outcome_};
    if (!outcome_.isDone()) return filed;
    filed.target = picture_.place();
    for (const FileInTransit& sidecar : sidecars_) {
      if (!sidecar.place().empty() && sidecar.place() != sidecar.source())
        filed.sidecars.push_back({sidecar.source(), sidecar.place()});
    }
    return filed;
  }

 private:
  bool isMove() const { return order_.transfer == Transfer::move; }
  bool mayReplace(const std::string& path) const { return std::ranges::count(order_.replaced, path) != 0; }

  FileInTransit::Arrival takeName(FileInTransit& file, const std::string& path) const {
    return file.takeName(path, mayReplace(path));
  }

  template <class Work>
  void step(Work work) {
    if (isOver_) return;
    outcome_ = attempt(work);
    if (outcome_.isDone()) return;
    isOver_ = true;
    // What has replaced another file must stay, or there would be neither.
    const bool isBack = !mayReplace(picture_.place()) && picture_.takeBack();
    for (FileInTransit& sidecar : sidecars_) {
      if (isBack && !(sidecar.isCopy() && mayReplace(sidecar.place()))) sidecar.takeBack();
    }
    // A renamed picture that stands under its new name has moved, and whoever follows it must know.
    const bool hasName = !picture_.place().empty() && picture_.place() != picture_.source();
    if (!isBack && hasName && !picture_.isCopy()) outcome_ = {};
  }

  bool standsThereAlready() const {
    std::error_code error;
    if (mayReplace(order_.target) && std::filesystem::equivalent(order_.source, order_.target, error))
      return true;
    return isMove() && getFileNamePart(order_.source) == getFileNamePart(order_.target) &&
           isSameEntry(order_.source, order_.target);
  }

  bool isInTheWay(const std::string& source, const std::string& target) const {
    return isNameTaken(target) && !mayReplace(target) && !(isMove() && isSameEntry(source, target));
  }

  bool isAnyInTheWay(const std::string& target) const {
    return isInTheWay(order_.source, target) ||
           std::ranges::any_of(sidecarPaths_, [&](const std::string& sidecar) {
             return isInTheWay(sidecar, sidecarPathFor(target, order_.source, sidecar));
           });
  }

  /// A name that is free for the picture and for all that goes along. Numbers pass over the names that the
  /// other pictures of the run are to have, or each page of a row would get the number of the next.
  std::string freeTarget() const {
    around_.requireDisk(order_.target);
    if (!isAnyInTheWay(order_.target)) return order_.target;
    if (order_.ifTaken == IfTaken::fail) throw WorkFailed(nameIsTaken);
    const auto isTaken = [this](const std::string& target) {
      return around_.isTargetOfOne(target) || isAnyInTheWay(target);
    };
    if (order_.ifTaken == IfTaken::numberBehind) return makeUniqueFileName(order_.target, isTaken);
    const std::string folder = splitPath(order_.target).folder, name = getFileNamePart(order_.target);
    for (int number = 0;; ++number) {
      std::string numbered = folder + std::to_string(number) + "_" + name;
      if (!isTaken(numbered)) return numbered;
    }
  }

  /// Another program may take a name between the look and the rename; then the next one is tried. The answer
  /// is false when the target lies on another disk.
  bool takeNames() {
    using Arrival = FileInTransit::Arrival;
    constexpr int mostTries = 100;
    for (int tries = 0; tries < mostTries; ++tries) {
      const std::string target = freeTarget();
      const Arrival arrival = takeName(picture_, target);
      if (arrival == Arrival::otherDisk) return false;
      if (arrival == Arrival::nameTaken) continue;
      const bool haveAllNames = std::ranges::all_of(sidecars_, [&](FileInTransit& sidecar) {
        const std::string path = sidecarPathFor(target, order_.source, sidecar.source());
        return takeName(sidecar, path) == Arrival::done;
      });
      if (haveAllNames) return true;
    }
    throw WorkFailed(nameIsTaken);
  }

  static constexpr auto nameIsTaken = "Eine Datei mit diesem Namen gibt es dort schon.";

  const FilingOrder& order_;
  const Surroundings& around_;
  FileInTransit picture_;
  std::vector<std::string> sidecarPaths_;
  std::vector<FileInTransit> sidecars_;
  Outcome outcome_;
  bool mayLeave_ = isMove();
  bool isOver_ = false;
};

/// Gives the copies their names when they are on the disk, and waits until the names are there, too.
FolderErrors bringToDisk(std::span<PictureInTransit> pictures, const Progress& progress) {
  std::vector<NewFile*> copies;
  for (const PictureInTransit& picture : pictures) picture.listCopies(copies);
  if (!progress.cancelled()) NewFile::flushTogether(copies);
  for (PictureInTransit& picture : pictures) picture.nameCopies(progress);
  FolderErrors errors;
  for (const PictureInTransit& picture : pictures) {
    if (picture.isOver()) continue;
    const auto [folder, isNew] = errors.emplace(splitPath(picture.place()).folder, 0);
    if (isNew) folder->second = syncFolderOf(picture.place());
  }
  return errors;
}

/// Pictures that go to the disk together, while the next ones are being copied.
struct Load {
  std::vector<PictureInTransit> pictures;
  std::int64_t bytes = 0;
  std::size_t files = 0;
  std::future<FolderErrors> arrival;  ///< Last, since its end is waited for before the pictures go.

  bool hasRoom() const { return bytes < mostBytesTogether && files < mostFilesTogether; }
};

}  // namespace

std::vector<FiledPicture> filePictures(std::span<const FilingOrder> orders, Progress& progress,
                                       const OnFiled& onFiled) {
  constexpr std::int64_t stepsPerPicture = 100;
  const int count = int(orders.size());
  const Surroundings around(orders, progress);
  std::vector<FiledPicture> results;
  const auto finish = [&](Load load) {
    if (load.pictures.empty()) return;
    const FolderErrors errors = load.arrival.get();
    for (PictureInTransit& picture : load.pictures) {
      picture.end(errors);
      results.push_back(picture.result());
      if (onFiled) onFiled(results.size() - 1, results.back());
    }
  };
  Load load, former;
  for (int index = 0; index < count; ++index) {
    PictureInTransit& picture = load.pictures.emplace_back(orders[std::size_t(index)], around);
    picture.begin([&](std::int64_t done, std::int64_t total) {
      progress.throwIfCancelled();
      progress.update(index * stepsPerPicture + done * stepsPerPicture / total, count * stepsPerPicture,
                      index + 1, count);
    });
    load.bytes += picture.size();
    load.files += picture.fileCount();
    const bool isOver = picture.isOver();
    if (load.hasRoom() && !isOver && index + 1 < count) continue;
    finish(std::exchange(former, {}));
    former = std::exchange(load, {});
    const auto launch = isOver ? std::launch::deferred : std::launch::async | std::launch::deferred;
    former.arrival = std::async(launch, bringToDisk, std::span(former.pictures), std::cref(progress));
    if (isOver) finish(std::exchange(former, {}));
  }
  finish(std::move(former));
  return results;
}

FiledPicture filePicture(const FilingOrder& order, Progress& progress) {
  return filePictures({&order, 1}, progress).front();
}

FiledPicture filePicture(const FilingOrder& order) {
  Progress unwatched;
  return filePicture(order, unwatched);
}
