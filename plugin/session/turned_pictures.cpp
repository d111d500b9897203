#include "session/turned_pictures.h"

#include "imagefiles/jpeg/jpeg_transform.h"
#include "session/picture_stores.h"

Outcome turnJpegPicture(const std::string& path, const PreviewOrientation& shown) {
  return PictureStores().find(path) ? turnJpegFileByTag(path, shown) : transformJpegFileLossless(path, shown);
}
