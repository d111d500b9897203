#pragma once

#include <QPointer>
#include <map>
#include <optional>
#include <ostream>
#include <set>

#include "tests/monkey/controls.h"
#include "tests/monkey/step.h"

/// Decides what to do next. It is curious: what it has seldom touched comes first, and it leaves a dialog
/// only when it has been there for a while. For the interface thread.
class Monkey {
 public:
  explicit Monkey(std::uint32_t seed) : dice_(seed) {}

  /// It gives nothing while no window is open.
  std::optional<Step> nextStep();
  /// It answers false while the program has work to do.
  bool isProgramIdle();

  std::size_t windowsReached() const { return known_.size(); }
  /// Each window, with the steps made in it and how many of its controls they have reached.
  void report(std::ostream& out) const;

 private:
  struct Visit {
    QPointer<QWidget> window;
    int loopLevel = 0;  ///< of the event loop that it waits in
    int steps = 0;
  };

  void lookAround();
  Visit& chooseWindow();
  double curiosityFor(const QString& window, const Control& control);
  double appeal(const Visit& visit, const Control& control, std::size_t controlCount);

  Dice dice_;
  std::vector<Visit> visits_;                        ///< the newest last
  std::map<QString, std::map<QString, int>> known_;  ///< how often each control of each window was used
  using Door = std::pair<QString, QString>;          ///< a window and a control of it
  Door lastDoor_;
  std::map<Door, std::set<QString>> windowsBehind_;
};
