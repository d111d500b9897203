#pragma once

#include <functional>

#include "host/host_image.h"
#include "pipeline/run_order.h"
#include "platform/outcome.h"
#include "session/host_facts.h"

/// One picture on its way to the host, from the end of `start` to `finish`. It needs no session.
class HostDelivery {
 public:
  /// The picture is number `item` of a job of `itemCount`. Throws `WorkFailed` when it can't be made.
  HostDelivery(RunOrder order, const HostFacts& host, int item, int itemCount);

  const RunOrder& order() const { return order_; }
  bool isLastOfJob() const { return item_ == itemCount_; }
  /// Tells, for a job that ends early, how many of its pictures the host has got, with this one.
  std::string describeCount() const;
  /// It was cancelled or has failed.
  bool isBroken() const { return isBroken_; }

  void announce(AcquireRecord& record) const;
  /// One call of the host: all blocks through its `advanceState`, or else the next one. After the last there
  /// are no data.
  Outcome proceed(AcquireRecord& record);
  /// When the host takes one and the user wants one embedded.
  void handOverProfile(AcquireRecord& record) const;

 private:
  /// Makes the rows under a progress window; `take` is to read the next few.
  void run(const std::function<void(RowSource& rows)>& take) const;
  void deliverAll(AcquireRecord& record);
  void deliverNext(AcquireRecord& record);
  Rows spoolAllRows() const;

  RunOrder order_;
  HostImage image_;
  int item_, itemCount_;
  int nextRow_ = 0;
  bool isBroken_ = false;
  /// Between its calls the host has the thread, and nobody could show progress or cancel. So a host that
  /// fetches block after block gets them from here, where one run has put them all.
  Rows spool_;
  std::vector<std::byte> block_;
};
