#pragma once

#include <functional>
#include <memory>

#include "platform/picture_request.h"

class QSocketNotifier;

/// Takes the requests of the user's other programs to open a picture, for as long as it lives. `open` is
/// called from the event loop, also while a dialog is open, and says whether it takes the request.
class PictureRequestListener {
 public:
  explicit PictureRequestListener(std::function<bool(const PictureRequest& request)> open);
  ~PictureRequestListener();

 private:
  PictureRequestSocket socket_;
  std::unique_ptr<QSocketNotifier> notifier_;
};
