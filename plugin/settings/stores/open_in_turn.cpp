#include "settings/stores/open_in_turn.h"

#include <thread>

StoreStatus openInTurn(TaggedRecordFile& store, const std::string& path,
                       std::chrono::milliseconds longestWait) {
  using std::chrono::steady_clock;
  constexpr std::chrono::milliseconds pause{10};
  const auto end = steady_clock::now() + longestWait;
  StoreStatus status = store.open(path);
  for (; status == StoreStatus::inUse && steady_clock::now() < end; status = store.open(path))
    std::this_thread::sleep_for(pause);
  return status;
}
