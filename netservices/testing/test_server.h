/*
 * Answers HTTPS requests on a free local port with replies that a test makes up.
 * `makeTestCertificate` prepares the keys, the constructor listens and then hands the server to
 * its thread, and there `serve` gathers a request, records it, asks the answerer and lets `send`
 * write the reply. The test's thread reads the records under a lock. The answerer runs on the
 * server's thread, so what it shares with the test needs its own protection.
 */
#pragma once

#include <QFile>
#include <QProcess>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>
#include <QTemporaryDir>
#include <QThread>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/files/files.h"

// For tests and benchmarks: a real HTTPS server on the loopback address. Its certificates are made for the
// run, and trusted in this process only.

enum class TestCertificate { good, unknown, expired, wrongHost };

// The folder lasts as long as the process. The two issuers are made once, but the server's key and
// certificate are written anew by each call and read into memory before it returns.
inline QSslConfiguration makeTestCertificate(TestCertificate kind) {
  static const QTemporaryDir folder;
  const auto openssl = [](const QString& arguments) {
    QProcess program;
    program.setWorkingDirectory(folder.path());
    program.start("openssl", arguments.split(' '));
    if (!program.waitForFinished() || program.exitCode() != 0)
      throw std::runtime_error("openssl: " + program.readAllStandardError().toStdString());
  };
  const QString newKey = "-nodes -newkey ec -pkeyopt ec_paramgen_curve:prime256v1";
  // The missing file marks the first call. Only one of the two issuers joins the default
  // configuration, so a certificate from the other fails the client's check.
  if (!QFile::exists(folder.filePath("trusted.pem"))) {
    for (const QString name : {"trusted", "unknown"})
      openssl(QString("req -x509 %1 -subj /CN=%2 -keyout %2.key -out %2.pem").arg(newKey, name));
    QSslConfiguration client = QSslConfiguration::defaultConfiguration();
    client.addCaCertificates(folder.filePath("trusted.pem"));
    QSslConfiguration::setDefaultConfiguration(client);
  }
  openssl(QString("req %1 -subj /CN=server -addext subjectAltName=%2 -keyout server.key -out server.csr")
              .arg(newKey, kind == TestCertificate::wrongHost ? "DNS:other.invalid" : "IP:127.0.0.1"));
  // Without "-copy_extensions copy" the alternative name in the request would be lost. A term of 0
  // days ends when it begins, which gives the expired kind.
  openssl(
      QString(
          "x509 -req -in server.csr -copy_extensions copy -CA %1.pem -CAkey %1.key -days %2 -out server.pem")
          .arg(kind == TestCertificate::unknown ? "unknown" : "trusted",
               kind == TestCertificate::expired ? "0" : "1"));
  QSslConfiguration server = QSslConfiguration::defaultConfiguration();
  QFile key(folder.filePath("server.key"));
  key.open(QFile::ReadOnly);
  server.setPrivateKey(QSslKey(&key, QSsl::Ec));
  server.setLocalCertificateChain(QSslCertificate::fromPath(folder.filePath("server.pem")));
  // The client isn't asked for a certificate.
  server.setPeerVerifyMode(QSslSocket::VerifyNone);
  return server;
}

// The head belongs to `bytes` and isn't checked, so a reply can break its promise: a length of 9
// before "half" ends after 4 bytes. An empty reply just closes the connection.
struct TestReply {
  static constexpr std::int64_t endless = std::numeric_limits<std::int64_t>::max();

  /// A whole answer with its length; further header lines end with "\r\n".
  static TestReply of(const std::string& body, int status = 200, const std::string& headers = {}) {
    return {head(status, headers + lengthHeader(std::ssize(body))) + body};
  }
  static std::string head(int status, const std::string& headers = {}) {
    // Without a length header the body lasts until the connection closes.
    return "HTTP/1.1 " + std::to_string(status) + " Status\r\nConnection: close\r\n" + headers + "\r\n";
  }
  static std::string lengthHeader(std::int64_t length) {
    return "Content-Length: " + std::to_string(length) + "\r\n";
  }

  std::string bytes = {};
  std::int64_t fillerBytes = 0;  ///< So many "x" follow.
  bool staysOpen = false;
};

/// It works on a thread of its own. A request is the whole text that the client has sent.
class TestServer {
 public:
  using Answerer = std::function<TestReply(const std::string& request)>;

  // It listens before the thread starts, so the port is known when the constructor returns.
  explicit TestServer(Answerer answer, TestCertificate certificate = TestCertificate::good)
      : answer_(std::move(answer)), server_(new QSslServer) {
    server_->setSslConfiguration(makeTestCertificate(certificate));
    server_->listen(QHostAddress::LocalHost);
    port_ = server_->serverPort();
    // A handshake counts when it begins, even if the client then refuses the certificate.
    QObject::connect(server_, &QSslServer::startedEncryptionHandshake, server_, [this] { ++connections; });
    QObject::connect(server_, &QSslServer::pendingConnectionAvailable, server_,
                     [this] { serve(server_->nextPendingConnection()); });
    server_->moveToThread(&thread_);
    // The server is deleted on its own thread, and its sockets go with it as its children.
    QObject::connect(&thread_, &QThread::finished, server_, &QObject::deleteLater);
    thread_.start();
  }
  // The thread must have stopped before the members go, as its handlers use them.
  ~TestServer() {
    thread_.quit();
    thread_.wait();
  }

  std::string address() const { return "https://127.0.0.1:" + std::to_string(port_); }
  /// Writes the configuration of the user whose home is in use.
  void becomeConfigured() const {
    const std::string folder = std::getenv("HOME") + std::string("/.config/Tervane Roreriz/");
    if (!createFolderTree(folder) ||
        !writeTextFile(folder + "Brightlane.ini", "[Internet]\nserver = " + address()))
      throw std::runtime_error("The configuration can't be written.");
  }
  /// The names of their headers are in small letters: they mean the same in any, and Qt's versions differ.
  std::vector<std::string> requests() const {
    const std::lock_guard lock(mutex_);
    return requests_;
  }

  // Counted on the server's thread and read on the test's.
  std::atomic<int> connections = 0;

 private:
  // A GET ends with its blank line; another request must also bring something of its body.
  static bool isWhole(const QByteArray& request) {
    const qsizetype end = request.indexOf("\r\n\r\n");
    return end >= 0 && (request.startsWith("GET") || request.size() > end + 4);
  }

  // A line feed begins a name and a colon ends it, so "User-Agent: Qt" becomes "user-agent: Qt"
  // and the request line stays. The text must have a blank line, which `isWhole` has made sure of.
  static std::string withSmallHeaderNames(std::string request) {
    bool isName = false;
    for (char& letter : std::span(request).first(request.find("\r\n\r\n"))) {
      if (letter == '\n' || letter == ':') isName = letter == '\n';
      if (isName && letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    }
    return request;
  }

  void serve(QTcpSocket* socket) {
    QObject::connect(
        socket, &QTcpSocket::readyRead, socket, [this, socket, request = QByteArray()]() mutable {
          // A request may come in pieces, which the handler's own `request` collects.
          if (!isWhole(request += socket->readAll())) return;
          {
            // The lock ends before the answerer runs, so that one may call `requests`.
            const std::lock_guard lock(mutex_);
            requests_.push_back(withSmallHeaderNames(request.toStdString()));
          }
          send(static_cast<QSslSocket*>(socket), std::make_shared<TestReply>(answer_(request.toStdString())));
        });
  }

  static void send(QSslSocket* socket, const std::shared_ptr<TestReply>& reply) {
    const auto goOn = [socket, reply] {
      constexpr std::int64_t piece = 256 << 10;
      // With more than 256 KiB waiting nothing is added, so an endless reply doesn't fill the
      // memory. The next written bytes call this again.
      if (socket->bytesToWrite() + socket->encryptedBytesToWrite() > piece) return;
      // 600 KiB of filler go out as 256, 256 and 88.
      const std::int64_t count = std::min(reply->fillerBytes, piece);
      reply->fillerBytes -= count;
      if (count > 0) socket->write(QByteArray(count, 'x'));
      // Qt still sends what is waiting before it closes.
      if (reply->fillerBytes == 0 && !reply->staysOpen) socket->disconnectFromHost();
    };
    socket->write(QByteArray::fromStdString(reply->bytes));
    QObject::connect(socket, &QSslSocket::encryptedBytesWritten, socket, goOn);
    // An empty reply causes no signal of written bytes, so without this call it would never close.
    goOn();
  }

  Answerer answer_;
  QThread thread_;
  QSslServer* server_;
  int port_ = 0;
  mutable std::mutex mutex_;
  std::vector<std::string> requests_;
};
