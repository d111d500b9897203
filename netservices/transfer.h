#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QPointer>
#include <QTimer>
#include <QUrl>
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "platform/outcome.h"

class QNetworkReply;

/// The bytes that each connection of this process has received, by the socket's number.
using SocketBytes = std::map<std::uint64_t, std::int64_t>;

struct TransferOrder {
  QUrl address;
  std::int64_t mostBytes = 0;
  std::optional<QByteArray> form = {};  ///< A form is posted, and answered with text.
  /// They are given when the server asks for them, and go nowhere else.
  std::string user = {}, password = {};
  /// The transfer fails after so long without a byte.
  std::chrono::milliseconds patience = std::chrono::seconds(30);
};

/// One request over HTTPS, while the interface goes on. The server is a stranger: its certificate is checked
/// against the system's, it may redirect only to itself, and every answer but a whole one with the status 200
/// is a failure. Nothing is cached, and no cookie is kept. The transfer ends with the object.
class Transfer {
 public:
  struct Listener {
    /// It may throw `WorkFailed`, which ends the transfer.
    std::function<void(const QByteArray& bytes)> take;
    /// It is called once, and may destroy the transfer.
    std::function<void(const Outcome& outcome)> ended;
  };

  Transfer(TransferOrder order, Listener listener);
  ~Transfer();

  std::int64_t received() const { return received_; }
  /// The server need not tell.
  std::optional<std::int64_t> announced() const { return announced_; }

 private:
  void send();
  void limitUnansweredBytes();
  void takeBytes();
  void takeEnd();
  std::string describeFailure() const;
  void end(const Outcome& outcome);
  void dropReply();

  TransferOrder order_;
  Listener listener_;
  std::int64_t received_ = 0;
  std::optional<std::int64_t> announced_;
  bool isSecondTry_ = false, hasGivenPassword_ = false;
  std::string certificateFault_;
  QTimer silence_, unanswered_;
  SocketBytes formerSockets_;
  QNetworkAccessManager network_;
  QPointer<QNetworkReply> reply_;
};
