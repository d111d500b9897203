/*
 * Carries one request to a single end, good or failed. `send` starts the reply and two timers, one
 * for silence and one for bytes that Qt doesn't report yet. `takeBytes` checks status and size
 * before the listener gets a piece; `takeEnd` takes the rest and compares the lengths, or sends
 * once more after a refused connection. Each end goes through `end`, which drops the reply first,
 * so no later signal can cause another.
 */
#include "netservices/transfer.h"

#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <QAuthenticator>
#include <QNetworkReply>
#include <QSslError>
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "platform/string_table.h"

namespace {

constexpr int statusOk = 200;
constexpr auto sendsTooMuch = "Der Server schickt mehr, als er darf.";

QNetworkRequest requestOf(const TransferOrder& order) {
  QNetworkRequest request(order.address);
  request.setRawHeader("Accept", order.form ? "text/*" : "*/*");
  // Packed bytes would be of another length than the announced one, and could unpack to any.
  request.setRawHeader("Accept-Encoding", "identity");
  request.setHeader(QNetworkRequest::UserAgentHeader, "Brightlane Download");
  request.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
  // A redirect to another scheme, host or port becomes `InsecureRedirectError`, which
  // `describeFailure` puts into words.
  request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
  request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
  request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
  request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
  return request;
}

/// It is 0 until the server has answered.
int statusOf(const QNetworkReply& reply) {
  return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

// Descriptors that aren't TCP sockets fail the first query and are left out. The inode is the key,
// because a descriptor's number is soon used again. If the folder can't be opened, the map is
// empty.
SocketBytes bytesOfSockets() {
  SocketBytes bytes;
  std::error_code failure;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd", failure)) {
    const int descriptor = std::atoi(entry.path().filename().c_str());
    // A kernel that knows fewer fields leaves the zeros in the rest.
    tcp_info connection{};
    socklen_t size = sizeof connection;
    struct stat socket {};
    if (getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &connection, &size) == 0 &&
        fstat(descriptor, &socket) == 0)
      bytes[socket.st_ino] = std::int64_t(connection.tcpi_bytes_received);
  }
  return bytes;
}

std::string describeStatus(int status) {
  return "Der Server antwortet mit dem Status " + std::to_string(status) + ".";
}

}  // namespace

Transfer::Transfer(TransferOrder order, Listener listener)
    : order_(std::move(order)), listener_(std::move(listener)) {
  silence_.setSingleShot(true);
  silence_.callOnTimeout([this] { end(Outcome::failed("Der Server antwortet nicht.")); });
  unanswered_.callOnTimeout([this] { limitUnansweredBytes(); });
  QObject::connect(&network_, &QNetworkAccessManager::authenticationRequired, &silence_,
                   [this](QNetworkReply*, QAuthenticator* login) {
                     // A server that refuses the password asks again. The second time the login
                     // stays empty, so the reply fails instead of going round in a circle.
                     if (order_.user.empty() || std::exchange(hasGivenPassword_, true)) return;
                     login->setUser(QString::fromStdString(order_.user));
                     login->setPassword(QString::fromStdString(order_.password));
                   });
  send();
}

Transfer::~Transfer() {
  dropReply();
}

void Transfer::send() {
  // The server has to wait when the disk is slower than the network.
  constexpr std::int64_t mostWaitingBytes = 1 << 20;
  const QNetworkRequest request = requestOf(order_);
  // The form stays in `order_`, as a second try posts it again.
  reply_ = order_.form ? network_.post(request, *order_.form) : network_.get(request);
  reply_->setReadBufferSize(mostWaitingBytes);
  // `silence_` is the receiver because a transfer is no QObject; `dropReply` cuts all these
  // connections through it.
  QObject::connect(reply_, &QNetworkReply::readyRead, &silence_, [this] { takeBytes(); });
  QObject::connect(reply_, &QNetworkReply::finished, &silence_, [this] { takeEnd(); });
  // The faults aren't ignored, so the reply fails afterwards. The first one is kept for the
  // message.
  QObject::connect(reply_, &QNetworkReply::sslErrors, &silence_, [this](const QList<QSslError>& faults) {
    certificateFault_ = faults.value(0).errorString().toStdString();
  });
  silence_.start(order_.patience);
  // Connections listed here are exempt from the limit, since an older one may have received more
  // than that long ago.
  formerSockets_ = bytesOfSockets();
  unanswered_.start(std::chrono::milliseconds(50));
}

/// Qt keeps headers, and the pages that come with a refusal, in memory without a limit, and tells nothing of
/// them before their end. Only the system knows how much has come.
void Transfer::limitUnansweredBytes() {
  // What waits in the buffers for a busy program stays far below.
  constexpr std::int64_t mostBytes = 32 << 20;
  // The limit holds for a single connection: 33554432 bytes still pass, one more ends the
  // transfer.
  for (const auto& [socket, bytes] : bytesOfSockets())
    if (bytes > mostBytes && !formerSockets_.contains(socket)) return end(Outcome::failed(sendsTooMuch));
}

void Transfer::takeBytes() {
  // It starts again with the order's patience, so a slow transfer may last longer than that in
  // all.
  silence_.start();
  // From here on the read buffer and the order's limit bound what comes.
  unanswered_.stop();
  // This comes before the reading, so the listener never gets the text of an error page.
  if (statusOf(*reply_) != statusOk) return end(Outcome::failed(describeStatus(statusOf(*reply_))));
  if (const QVariant length = reply_->header(QNetworkRequest::ContentLengthHeader); length.isValid())
    announced_ = length.toLongLong();
  const QByteArray bytes = reply_->readAll();
  received_ += bytes.size();
  // With a limit of 9, an announced length of 10 fails at the first piece, before the listener
  // gets it.
  if (std::max(received_, announced_.value_or(0)) > order_.mostBytes)
    return end(Outcome::failed(sendsTooMuch));
  // An exception must not run through Qt's signal code, so it becomes an outcome.
  if (const Outcome taken = attempt([&] { listener_.take(bytes); }); !taken.isDone()) end(taken);
}

void Transfer::takeEnd() {
  constexpr std::chrono::seconds pauseBeforeSecondTry{1};
  // The flag changes only on a refused connection, and a second refusal goes on to the failure
  // below. Both timers rest during the pause.
  if (reply_->error() == QNetworkReply::ConnectionRefusedError && !std::exchange(isSecondTry_, true)) {
    dropReply();
    return QTimer::singleShot(pauseBeforeSecondTry, &silence_, [this] { send(); });
  }
  if (reply_->error() != QNetworkReply::NoError) return end(Outcome::failed(describeFailure()));
  // An answer without a body may come here with no `readyRead` before, so its status is checked
  // now.
  takeBytes();
  // `takeBytes` may have ended the transfer, and then the reply is gone.
  if (!reply_) return;
  // 4 bytes of 9 announced are a failure. With no announced length the count is compared with
  // itself and passes.
  end(received_ == announced_.value_or(received_) ? Outcome()
                                                  : Outcome::failed(stringText(Text::transferIsCutOff)));
}

// The certificate's fault goes first, as the reply itself only reports a failed handshake.
std::string Transfer::describeFailure() const {
  if (!certificateFault_.empty()) return "Das Zertifikat des Servers gilt nicht: " + certificateFault_;
  switch (reply_->error()) {
    case QNetworkReply::InsecureRedirectError:
      return "Der Server verweist auf eine andere Adresse.";
    case QNetworkReply::RemoteHostClosedError:
      return stringText(Text::transferIsCutOff);
    case QNetworkReply::ConnectionRefusedError:
    case QNetworkReply::HostNotFoundError:
      return "Der Server ist nicht erreichbar.";
    default:
      const int status = statusOf(*reply_);
      // Without an answer, or after a good status, Qt's text says more than the number.
      return status == 0 || status == statusOk ? reply_->errorString().toStdString() : describeStatus(status);
  }
}

/// The listener hears of it later, when no signal of the reply is under way any more.
void Transfer::end(const Outcome& outcome) {
  dropReply();
  // Function and outcome are copied, as the call may destroy the transfer. If the transfer goes
  // first, Qt discards the call along with `silence_`.
  QMetaObject::invokeMethod(
      &silence_, [ended = listener_.ended, outcome] { ended(outcome); }, Qt::QueuedConnection);
}

void Transfer::dropReply() {
  silence_.stop();
  unanswered_.stop();
  // There is no reply during the pause before the second try, nor after the end.
  if (!reply_) return;
  reply_->disconnect(&silence_);
  // This may be one of the reply's own signals, so it ends its connection a little later.
  reply_->deleteLater();
  reply_ = nullptr;
}
