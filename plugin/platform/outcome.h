#pragma once

#include <exception>
#include <new>
#include <stdexcept>
#include <string>
#include <utility>

/// Long work that can't go on. `what` is for the user: what failed, with which file.
class WorkFailed : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

/// Long work that ends because the user, or a newer request, has cancelled it.
class WorkCancelled : public std::exception {};

/// How long work ended. Inside it ends by throwing; `attempt` turns that into this at the public operation.
struct [[nodiscard]] Outcome {
  enum class Kind { done, cancelled, failed };
  Kind kind = Kind::done;
  std::string reason = {};  ///< of a failure, for the user

  bool isDone() const { return kind == Kind::done; }
  bool isCancelled() const { return kind == Kind::cancelled; }
  bool hasFailed() const { return kind == Kind::failed; }

  static Outcome cancelled() { return {Kind::cancelled}; }
  static Outcome failed(std::string reason) { return {Kind::failed, std::move(reason)}; }
  static Outcome outOfMemory();
  /// What such an error says is for the log.
  static Outcome failedFor(const std::runtime_error& error);
};

template <class Work>
Outcome attempt(Work&& work) {
  try {
    work();
    return {};
  } catch (const WorkCancelled&) {
    return Outcome::cancelled();
  } catch (const std::bad_alloc&) {
    return Outcome::outOfMemory();
  } catch (const WorkFailed& error) {
    return Outcome::failed(error.what());
  } catch (const std::runtime_error& error) {
    return Outcome::failedFor(error);
  }
}
