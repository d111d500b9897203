#include "filing/filing.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <map>
#include <optional>
#include <unordered_set>

#include "filing/file_errors.h"
#include "filing/file_in_transit.h"
#include "filing/sidecar.h"
#include "platform/files/disks.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/unfinished_files.h"

namespace {

/// So much waits for the disk together. More would delay the results, and use up the open files.
constexpr std::int64_t mostWaitingBytes = 48 << 20;
constexpr std::size_t mostWaitingPictures = 128;

std::string sidecarGoingAlong(const FilingOrder& order) {
  std::string sidecar = order.withSidecar ? findSidecar(order.source) : "";
  if (!sidecar.empty() && hasExtension(order.target, splitPath(sidecar).extension.substr(1))) sidecar.clear();
  return sidecar;
}

std::string freeTargetOfPair(const FilingOrder& order, const std::string& sidecar, const IsTaken& isTaken) {
  const auto isInTheWay = [&](const std::string& source, const std::string& target) {
    return isTaken(target) && std::ranges::count(order.replaced, target) == 0 &&
           !(order.transfer == Transfer::move && isSameEntry(source, target));
  };
  const auto isPairTaken = [&](const std::string& target) {
    return isInTheWay(order.source, target) ||
           (!sidecar.empty() && isInTheWay(sidecar, sidecarPathFor(target, sidecar)));
  };
  if (!isPairTaken(order.target)) return order.target;
  if (order.ifTaken == IfTaken::fail) return {};
  if (order.ifTaken == IfTaken::numberBehind) return makeUniqueFileName(order.target, isPairTaken);
  const std::string folder = splitPath(order.target).folder, name = getFileNamePart(order.target);
  for (int number = 0;; ++number) {
    std::string numbered = folder + std::to_string(number) + "_" + name;
    if (!isPairTaken(numbered)) return numbered;
  }
}

/// What the orders of a run have in common.
class Surroundings {
 public:
  explicit Surroundings(std::span<const FilingOrder> orders) {
    for (const FilingOrder& order : orders) {
      sources_.insert(order.source);
      if (disks_.add(splitPath(order.target).folder) && order.sweepsFolder)
        sweepUnfinishedFilesBeside(order.target);
    }
  }

  /// Such a sidecar goes by its own order.
  bool hasOrderFor(const std::string& source) const { return sources_.contains(source); }

  void requireDisk(const std::string& target) const { disks_.require(splitPath(target).folder); }

 private:
  std::unordered_set<std::string_view> sources_;
  KnownDisks disks_;
};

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
      if (std::string found = sidecarGoingAlong(order_); !found.empty() && !around_.hasOrderFor(found))
        sidecar_.emplace(std::move(found));
      freeTarget();
      isOver_ = isMove() && takeNames();
      if (isOver_) return;
      const std::string folder = splitPath(order_.target).folder + ".";
      picture_.copyInto(folder, isMove(), report);
      if (sidecar_) sidecar_->copyInto(folder, isMove(), [](std::int64_t, std::int64_t) {});
    });
  }

  void nameCopies(const Progress& progress) {
    step([&] {
      progress.throwIfCancelled();
      takeNames();
    });
  }

  /// `folderError` tells whether the new names have reached the disk.
  void end(int folderError) {
    step([&] {
      if (folderError != 0) throw WorkFailed(describeFileError(folderError));
      if (!isMove()) return;
      picture_.removeSource();
      // The picture has arrived. A sidecar that can't be removed stays as a spare.
      if (sidecar_) (void)attempt([&] { sidecar_->removeSource(); });
    });
    isOver_ = true;
  }

  void listCopies(std::vector<NewFile*>& copies) const {
    if (isOver_) return;
    for (NewFile* copy : {picture_.copy(), sidecar_ ? sidecar_->copy() : nullptr}) {
      if (copy) copies.push_back(copy);
    }
  }

  bool isOver() const { return isOver_; }
  std::int64_t size() const { return picture_.size(); }
  const std::string& place() const { return picture_.place(); }

  FiledPicture result() const {
    FiledPicture filed{.change = isMove() ? FiledPicture::Change::moved : FiledPicture::Change::copied,
                       .source = order_.source,
                       .outcome = outcome_};
    if (!outcome_.isDone()) return filed;
    filed.target = picture_.place();
    if (sidecar_ && !sidecar_->place().empty() && sidecar_->place() != sidecar_->source()) {
      filed.sidecarSource = sidecar_->source();
      filed.sidecarTarget = sidecar_->place();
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
    if (isBack && sidecar_) sidecar_->takeBack();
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

  std::string freeTarget() const {
    around_.requireDisk(order_.target);
    std::string target = freeTargetOfPair(order_, sidecar_ ? sidecar_->source() : "", isNameTaken);
    if (target.empty()) throw WorkFailed(nameIsTaken);
    return target;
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
      if (!sidecar_ || takeName(*sidecar_, sidecarPathFor(target, sidecar_->source())) == Arrival::done)
        return true;
    }
    throw WorkFailed(nameIsTaken);
  }

  static constexpr auto nameIsTaken = "Eine Datei mit diesem Namen gibt es dort schon.";

  const FilingOrder& order_;
  const Surroundings& around_;
  FileInTransit picture_;
  std::optional<FileInTransit> sidecar_;
  Outcome outcome_;
  bool isOver_ = false;
};

void bringToDisk(std::vector<PictureInTransit>& waiting, const Progress& progress) {
  std::vector<NewFile*> copies;
  for (const PictureInTransit& picture : waiting) picture.listCopies(copies);
  if (!progress.cancelled()) NewFile::flushTogether(copies);
  for (PictureInTransit& picture : waiting) picture.nameCopies(progress);
  std::map<std::string, int> folderErrors;
  for (PictureInTransit& picture : waiting) {
    if (picture.isOver()) continue;
    const auto [folder, isNew] = folderErrors.emplace(splitPath(picture.place()).folder, 0);
    if (isNew) folder->second = syncFolderOf(picture.place());
    picture.end(folder->second);
  }
}

}  // namespace

std::vector<FiledPicture> filePictures(std::span<const FilingOrder> orders, Progress& progress,
                                       const OnFiled& onFiled) {
  constexpr std::int64_t stepsPerPicture = 100;
  const int count = int(orders.size());
  const Surroundings around(orders);
  std::vector<FiledPicture> results;
  std::vector<PictureInTransit> waiting;
  std::int64_t waitingBytes = 0;
  for (int index = 0; index < count; ++index) {
    waiting.emplace_back(orders[std::size_t(index)], around)
        .begin([&](std::int64_t done, std::int64_t total) {
          progress.throwIfCancelled();
          progress.update(index * stepsPerPicture + done * stepsPerPicture / total, count * stepsPerPicture,
                          index + 1, count);
        });
    waitingBytes += waiting.back().size();
    const bool hasRoom = waitingBytes < mostWaitingBytes && waiting.size() < mostWaitingPictures;
    if (hasRoom && !waiting.back().isOver() && index + 1 < count) continue;
    bringToDisk(waiting, progress);
    for (const PictureInTransit& picture : waiting) {
      results.push_back(picture.result());
      if (onFiled) onFiled(results.size() - 1, results.back());
    }
    waiting.clear();
    waitingBytes = 0;
  }
  return results;
}

FiledPicture filePicture(const FilingOrder& order, Progress& progress) {
  return filePictures({&order, 1}, progress).front();
}

FiledPicture filePicture(const FilingOrder& order) {
  Progress unwatched;
  return filePicture(order, unwatched);
}

std::string freeTargetFor(const FilingOrder& order, const IsTaken& isTaken) {
  return freeTargetOfPair(order, sidecarGoingAlong(order), isTaken ? isTaken : isNameTaken);
}
