#pragma once

#include <cups/cups.h>

#include <chrono>
#include <memory>
#include <string>

#include "platform/progress.h"

struct IppDeleter {
  void operator()(ipp_t* message) const { ippDelete(message); }
};
using IppMessage = std::unique_ptr<ipp_t, IppDeleter>;

/// A connection to the print server that stops waiting when the user cancels or the server stays silent. Its
/// operations throw as those of `spooler.h` do.
class CupsConnection {
 public:
  explicit CupsConnection(const Progress& progress);
  ~CupsConnection();
  CupsConnection(const CupsConnection&) = delete;
  CupsConnection& operator=(const CupsConnection&) = delete;

  http_t* http() const { return http_; }

  /// The answer may be a refusal; `wasRefused` tells.
  IppMessage ask(IppMessage request);
  /// The server has taken something, so its time to answer begins anew.
  void noteSignOfLife() { lastSign_ = std::chrono::steady_clock::now(); }
  /// Throws when the last call has ended because this side gave up.
  void throwIfGivenUp() const;

 private:
  static int keepsWaiting(http_t* http, void* connection);
  bool hasWaitedTooLong() const;

  const Progress& progress_;
  http_t* http_ = nullptr;
  std::chrono::steady_clock::time_point lastSign_;
};

/// A request in the user's name, about one queue or, with an empty name, about the server.
IppMessage newIppRequest(ipp_op_t operation, const std::string& queue = {});
bool wasRefused(const IppMessage& answer);
/// Throws `WorkFailed` with `what` and the reason of the last call of this thread.
[[noreturn]] void failWithCupsReason(const std::string& what);
