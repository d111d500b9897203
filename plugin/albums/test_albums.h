#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <memory>

#include "albums/album_shelf.h"
#include "captions/test_captions.h"

/// The base of tests with a shelf whose current album is "Reise".
class AlbumsTest : public PicturesTest {
 protected:
  AlbumsTest() {
    if (!QCoreApplication::instance())
      application_ = std::make_unique<QCoreApplication>(argumentCount_, nullptr);
    EXPECT_TRUE(createFolderTree(inAlbum("")));
    startAgain();
  }

  void startAgain() {
    shelf_.reset();
    shelf_ = std::make_unique<AlbumShelf>(at("root"));
    shelf_->listener.onProblem = [this](const std::string& message) { told_ += message; };
    shelf_->copies().listener.onIdle = shelf_->listener.onProblem;
    shelf_->open("Reise");
  }
  static std::string albumPath(const std::string& name) { return "root/Brightlane/Albums/Reise/" + name; }
  std::string inAlbum(const std::string& name) const { return at(albumPath(name)); }
  const std::vector<AlbumEntry>& entries() const { return shelf_->current().entries; }

  static bool waitFor(const std::function<bool()>& holds) {
    for (const QDeadlineTimer deadline(20'000); !holds() && !deadline.hasExpired();)
      QCoreApplication::processEvents();
    return holds();
  }

  int argumentCount_ = 0;
  std::unique_ptr<QCoreApplication> application_;
  std::string told_;
  std::unique_ptr<AlbumShelf> shelf_;
};
