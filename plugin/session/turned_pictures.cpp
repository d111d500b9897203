#include "session/turned_pictures.h"

#include "imagefiles/jpeg/jpeg_transform.h"
#include "session/picture_stores.h"

static Outcome turnByTag(const std::optional<PictureStores::Found>& store, const std::string& path,
                         const PreviewOrientation& shown) {
  Outcome outcome = turnJpegFileByTag(path, shown);
  if (outcome.isDone()) followRewrittenFile(store, path);
  return outcome;
}

Outcome turnJpegPicture(const std::string& path, const PreviewOrientation& shown) {
  const auto store = PictureStores().find(path);
  return store ? turnByTag(store, path, shown) : transformJpegFileLossless(path, shown);
}

Outcome turnJpegPictureByTag(const std::string& path, const PreviewOrientation& shown) {
  return turnByTag(PictureStores().find(path), path, shown);
}
