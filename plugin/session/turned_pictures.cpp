#include "session/turned_pictures.h"

#include "imagefiles/jpeg/jpeg_transform.h"
#include "session/picture_stores.h"

Outcome turnJpegPicture(const std::string& path, const PreviewOrientation& shown) {
  const auto store = PictureStores().find(path);
  return store && store->hasWork ? turnJpegFileByTag(path, shown) : transformJpegFileLossless(path, shown);
}
