#include "print/dialog/canvas/screen_pictures.h"

#include <QPainter>
#include <algorithm>
#include <chrono>
#include <cmath>

#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/bitmap_rows.h"
#include "platform/files/paths.h"
#include "print/job/picture_rows.h"
#include "print/painter/page_painter.h"
#include "thumbnails/file_facts.h"

namespace {

constexpr double keptPixels = 24e6, seenPixels = 16e6;
/// Of a picture that would have more pixels, only what is seen and its surroundings are read.
constexpr double mostPixelsOfWhole = 4e6;
constexpr int mostReadsAtOnce = 4;

constexpr DoubleRect wholePicture{0, 0, 1, 1};

bool coversPart(const DoubleRect& part, const DoubleRect& wanted) {
  constexpr double slack = 1e-5;
  return rectDoubleInside(wanted,
                          {part.x - slack, part.y - slack, part.width + 2 * slack, part.height + 2 * slack});
}

DoubleRect partToRead(const ScreenPictures::Wish& wish) {
  if (wish.width * wish.height <= mostPixelsOfWhole) return wholePicture;
  return intersectRectDouble(shrinkRectDouble(wish.part, -0.4, -0.4), wholePicture);
}

void drawMissingPicture(QPainter& painter, const QRectF& box) {
  painter.fillRect(box, QColor(0xE6, 0xE6, 0xE6));
  QPen pen(QColor(0xD5, 0x48, 0x3F), 2);
  pen.setCosmetic(true);
  painter.setPen(pen);
  painter.drawRect(box);
  painter.drawLine(box.topLeft(), box.bottomRight());
  painter.drawLine(box.topRight(), box.bottomLeft());
}

}  // namespace

LayoutPicture readLayoutPicture(const std::string& path,
                                const std::optional<PreviewOrientation>& orientation) {
  const auto size = findPictureFile(path) ? readImageSize(path) : std::nullopt;
  if (!size) return {path};
  return {path,
          size->square.width,
          size->square.height,
          size->resolution,
          orientation.value_or(orientationFromExifCode(size->exifOrientation)),
          size->exifOrientation};
}

ScreenPictures::ScreenPictures(ThumbnailService thumbnails, PictureOrders orderFor,
                               std::shared_ptr<const PaperColors> colors)
    : thumbnails_(std::move(thumbnails)), orderFor_(std::move(orderFor)), colors_(std::move(colors)) {
  checking_.setSingleShot(true);
  checking_.setInterval(std::chrono::milliseconds(300));
  connect(&checking_, &QTimer::timeout, this, &ScreenPictures::checkFiles);
  connect(&watcher_, &QFileSystemWatcher::fileChanged, &checking_, qOverload<>(&QTimer::start));
  connect(&watcher_, &QFileSystemWatcher::directoryChanged, &checking_, qOverload<>(&QTimer::start));
}

void ScreenPictures::setColors(std::shared_ptr<const PaperColors> colors) {
  colors_ = std::move(colors);
  for (auto& [path, entry] : entries_) {
    entry.isStale = entry.task != 0;
    for (Rendition& rendition : entry.renditions) rendition.isFinal = false;
  }
  startTasks();
  emit colorsChanged();
}

void ScreenPictures::want(std::vector<Wish> wishes) {
  wishes_ = std::move(wishes);
  double pixels = 0;
  for (const Wish& wish : wishes_) {
    const DoubleRect part = partToRead(wish);
    pixels += wish.width * part.width * wish.height * part.height;
  }
  reduction_ = pixels > seenPixels ? std::sqrt(seenPixels / pixels) : 1;
  watchFiles();
  cancelUnwanted();
  startTasks();
}

void ScreenPictures::cancelUnwanted() {
  for (auto& [path, entry] : entries_) {
    if (entry.task == 0 || std::ranges::count(wishes_, path, &Wish::path) > 0) continue;
    entry.isStale = true;
    tasks_.cancel(entry.task);
  }
}

void ScreenPictures::draw(QPainter& painter, const PagePicture& picture, const VisiblePart& part) {
  Entry& entry = entries_[picture.path];
  if (entry.facts && !entry.facts->isReadable()) return drawMissingPicture(painter, toQRectF(part.rect));
  const QRectF seenRect =
      painter.hasClipping() ? painter.clipBoundingRect() & toQRectF(part.rect) : toQRectF(part.rect);
  const DoubleRect seen{seenRect.x() / part.width, seenRect.y() / part.height, seenRect.width() / part.width,
                        seenRect.height() / part.height};
  const double width = part.width * std::sqrt(std::abs(painter.deviceTransform().determinant()));
  const auto rank = [&](const Rendition& rendition) {
    return std::tuple(coversPart(rendition.part, seen), rendition.isFinal,
                      -std::abs(std::log(rendition.wholeWidth() / width)));
  };
  const auto best = std::ranges::max_element(entry.renditions, {}, rank);
  if (best == entry.renditions.end() || !coversPart(best->part, seen)) {
    painter.fillRect(toQRectF(part.rect), QColor(0xD8, 0xD8, 0xD8));
  }
  if (best == entry.renditions.end()) return;
  best->lastUse = ++clock_;
  // Soft edges make drawing many times slower, and a picture that stands straight has no use for them.
  const QTransform& place = painter.transform();
  if (qFuzzyIsNull(place.m11() * place.m12())) painter.setRenderHint(QPainter::Antialiasing, false);
  const DoubleRect& has = best->part;
  painter.drawImage(
      QRectF(has.x * part.width, has.y * part.height, has.width * part.width, has.height * part.height),
      best->image);
}

const LayoutPicture* ScreenPictures::factsOf(const std::string& path) const {
  return hasLookedAt(path) && entries_.at(path).facts->isReadable() ? &*entries_.at(path).facts : nullptr;
}

bool ScreenPictures::hasLookedAt(const std::string& path) const {
  const auto entry = entries_.find(path);
  return entry != entries_.end() && entry->second.facts;
}

void ScreenPictures::noteFacts(const LayoutPicture& facts) {
  Entry& entry = entries_[facts.path];
  if (entry.facts == facts) return;
  entry.facts = facts;
  entry.needsThumbnail = true;
  entry.isStale = entry.task != 0;
  startTasks();
}

/// Thumbnails go first, and never wait for pictures that take long.
void ScreenPictures::startTasks() {
  for (const Wish& wish : wishes_) {
    const Entry& entry = entries_[wish.path];
    if (running_ < 2 * mostReadsAtOnce && entry.task == 0 && entry.needsThumbnail) readThumbnail(wish);
  }
  for (const Wish& wish : wishes_) {
    Entry& entry = entries_[wish.path];
    if (running_ >= mostReadsAtOnce || entry.task != 0 || !entry.facts || !entry.facts->isReadable())
      continue;
    if (!renditionThatMeets(wish, entry)) readPicture(readableWish(wish, *entry.facts));
  }
}

/// What was read of a file or in colours that have changed meanwhile is dropped, and read again.
template <class Work, class Done>
void ScreenPictures::startTask(const std::string& path, TaskOptions options, Work work, Done done) {
  ++running_;
  const auto finish = [this, path, done](const Outcome& outcome, auto result) {
    --running_;
    Entry& entry = entries_[path];
    entry.task = 0;
    if (!std::exchange(entry.isStale, false)) {
      entry.needsThumbnail = false;
      if (outcome.isDone()) {
        done(entry, std::move(result));
      } else {
        entry.facts = LayoutPicture{path};
      }
    }
    makeRoom();
    startTasks();
    emit arrived(path);
  };
  entries_[path].task = tasks_.start(std::move(work), finish, std::move(options));
}

void ScreenPictures::readThumbnail(const Wish& wish) {
  constexpr double shortestSide = 64, longestSide = 512;
  const int side = int(std::clamp(std::max(wish.width, wish.height) * reduction_, shortestSide, longestSide));
  const auto read = [path = wish.path, side, thumbnails = thumbnails_, colors = colors_](Progress&) {
    Entry found{findPictureFile(path), readLayoutPicture(path), {}};
    if (!found.facts->isReadable()) return found;
    if (const auto pixels = thumbnails.loadThumbnail(path, side, ThumbnailQuality::quick).pixels) {
      found.renditions.push_back({colors->toScreen(*pixels, standardProfile(StandardProfile::sRgb))});
    }
    return found;
  };
  startTask(wish.path, {.goesFirst = true}, read, [this](Entry& entry, Entry found) {
    entry = std::move(found);
    entry.needsThumbnail = false;
    for (Rendition& rendition : entry.renditions) rendition.lastUse = ++clock_;
  });
}

void ScreenPictures::readPicture(const Wish& wish) {
  const auto read = [wish, orderFor = orderFor_, colors = colors_](Progress& progress) {
    const PictureRows picture =
        preparePictureRows(orderFor(wish.path, progress), wish.part, wish.width, wish.height,
                           colors->printColors().defaultProfile, progress);
    return Rendition{colors->toScreen(bitmapOfRows(*picture.rows), picture.profile), picture.part, true,
                     wish.width};
  };
  constexpr std::int64_t memoryOfRoad = 80 << 20, bytesOfPixel = 12;
  const auto pixels = std::int64_t(wish.width * wish.part.width * wish.height * wish.part.height);
  startTask(wish.path, {.memory = memoryOfRoad + bytesOfPixel * pixels}, read,
            [this](Entry& entry, Rendition rendition) {
              if (coversPart(rendition.part, wholePicture))
                std::erase_if(entry.renditions, std::not_fn(&Rendition::isFinal));
              rendition.lastUse = ++clock_;
              entry.renditions.push_back(std::move(rendition));
            });
}

/// No picture is read with more pixels than it has.
ScreenPictures::Wish ScreenPictures::readableWish(const Wish& wish, const LayoutPicture& facts) const {
  const double width = std::clamp<double>(std::round(wish.width * reduction_), 1, facts.width);
  return {wish.path, width, width * facts.height / facts.width, partToRead(wish)};
}

ScreenPictures::Rendition* ScreenPictures::renditionThatMeets(const Wish& wish, Entry& entry) {
  if (!entry.facts || !entry.facts->isReadable()) return nullptr;
  const Wish wanted = readableWish(wish, *entry.facts);
  const auto found = std::ranges::find_if(entry.renditions, [&](const Rendition& rendition) {
    const double share = rendition.askedWidth / wanted.width;
    return rendition.isFinal && coversPart(rendition.part, wish.part) && share > 0.98 && share < 1.2;
  });
  return found == entry.renditions.end() ? nullptr : &*found;
}

void ScreenPictures::makeRoom() {
  const auto pixelsOf = [](const Rendition& rendition) {
    return 1.0 * rendition.image.width() * rendition.image.height();
  };
  double pixels = 0;
  for (const auto& [path, entry] : entries_) {
    for (const Rendition& rendition : entry.renditions) pixels += pixelsOf(rendition);
  }
  if (pixels <= keptPixels) return;

  const std::uint64_t inUse = ++clock_;
  for (const Wish& wish : wishes_) {
    if (Rendition* rendition = renditionThatMeets(wish, entries_[wish.path])) rendition->lastUse = inUse;
  }
  std::vector<Rendition*> unused;
  for (auto& [path, entry] : entries_) {
    for (Rendition& rendition : entry.renditions) {
      if (rendition.lastUse != inUse) unused.push_back(&rendition);
    }
  }
  std::ranges::sort(unused, {}, &Rendition::lastUse);
  for (auto oldest = unused.begin(); oldest != unused.end() && pixels > keptPixels; ++oldest) {
    pixels -= pixelsOf(**oldest);
    (*oldest)->image = {};
  }
  for (auto& [path, entry] : entries_) {
    const auto dropped =
        std::erase_if(entry.renditions, [](const Rendition& one) { return one.image.isNull(); });
    if (dropped > 0 && entry.renditions.empty()) entry.needsThumbnail = true;
  }
}

/// The folders are watched too, since a file that is replaced or comes back is a new one.
void ScreenPictures::watchFiles() {
  QStringList paths;
  for (const Wish& wish : wishes_) {
    paths << QString::fromStdString(wish.path) << QString::fromStdString(splitPath(wish.path).folder);
  }
  paths.sort();
  paths.removeDuplicates();
  if (std::exchange(watched_, paths) != paths) checking_.start();
}

void ScreenPictures::checkFiles() {
  if (const QStringList old = watcher_.files() + watcher_.directories(); !old.empty())
    watcher_.removePaths(old);
  if (!watched_.empty()) watcher_.addPaths(watched_);

  using Files = std::unordered_map<std::string, std::optional<PictureFile>>;
  const auto look = [wishes = wishes_](Progress&) {
    Files files;
    for (const Wish& wish : wishes) files[wish.path] = findPictureFile(wish.path);
    return files;
  };
  tasks_.start(look, [this](const Outcome&, const Files& files) {
    for (const auto& [path, file] : files) {
      Entry& entry = entries_[path];
      if (!entry.facts || entry.file == file) continue;
      entry.needsThumbnail = true;
      entry.isStale = entry.task != 0;
      emit fileChanged(path);
    }
    startTasks();
  });
}
