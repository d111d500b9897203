#include "session/ui/picture_requests.h"

#include <QSocketNotifier>

PictureRequestListener::PictureRequestListener(std::function<bool(const PictureRequest&)> open) {
  if (socket_.descriptor() < 0) return;
  notifier_ = std::make_unique<QSocketNotifier>(socket_.descriptor(), QSocketNotifier::Read);
  QObject::connect(notifier_.get(), &QSocketNotifier::activated,
                   [this, open = std::move(open)] { socket_.answerRequest(open); });
}

PictureRequestListener::~PictureRequestListener() = default;
