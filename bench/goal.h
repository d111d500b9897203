#pragma once

// What the programs behind bench/goals share. Each measures in `main`, calls `goal` for every figure, and
// returns `goalsResult()`:
//
//     const GoalHome home;
//     goal("first preview", bestMilliseconds([&] { openPicture(home.at("scan.tif")); }), 100, "ms");
//     return goalsResult();

#include <stdlib.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <limits>
#include <string>

inline int missedGoals = 0;

inline void reportGoal(const std::string& name, double figure, const char* relation, double limit,
                       const std::string& unit, bool isMet) {
  std::printf("%-6s %9.4g %-2s %-7.4g %-5s %s\n", isMet ? "ok" : "MISSED", figure, relation, limit,
              unit.c_str(), name.c_str());
  std::fflush(stdout);
  missedGoals += !isMet;
}

inline void goal(const std::string& name, double figure, double atMost, const std::string& unit) {
  reportGoal(name, figure, "<=", atMost, unit, figure <= atMost);
}

inline void goalAtLeast(const std::string& name, double figure, double atLeast, const std::string& unit) {
  reportGoal(name, figure, ">=", atLeast, unit, figure >= atLeast);
}

/// Prints a figure that has no goal of its own, such as the time of the program that is compared with.
inline void showFigure(const std::string& name, double figure, const std::string& unit) {
  std::printf("%-6s %9.4g %-10s %-5s %s\n", "", figure, "", unit.c_str(), name.c_str());
  std::fflush(stdout);
}

inline int goalsResult() {
  return missedGoals > 0;
}

/// Ends the program when the measured work wasn't done, since its figure would mean nothing.
inline void require(bool holds, const std::string& what) {
  if (holds) return;
  std::fprintf(stderr, "FAILED %s\n", what.c_str());
  std::exit(2);
}

template <class Work>
double millisecondsOf(Work&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

/// The best of some rounds counts, so that other work on the machine disturbs little.
template <class Work>
double bestMilliseconds(Work&& work, int rounds = 3) {
  double best = std::numeric_limits<double>::infinity();
  for (int round = 0; round < rounds; ++round) best = std::min(best, millisecondsOf(work));
  return best;
}

inline void runShell(const std::string& command) {
  require(std::system(command.c_str()) == 0, command);
}

inline double shellMilliseconds(const std::string& command, int rounds = 3) {
  return bestMilliseconds([&] { runShell(command); }, rounds);
}

/// Reads a line of the kernel's account of this process, such as "VmRSS:".
inline double processMegabytes(const std::string& key) {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with(key)) return std::stod(line.substr(key.size())) / 1024;
  }
  return 0;
}

/// The most memory that the process holds during the work, beyond what it held before.
template <class Work>
double addedMegabytes(Work&& work) {
  std::ofstream("/proc/self/clear_refs") << "5";  // This resets the peak.
  const double before = processMegabytes("VmRSS:");
  work();
  return processMegabytes("VmHWM:") - before;
}

/// A folder for the input that is also the user's home, and goes when the program ends.
class GoalHome {
 public:
  GoalHome() {
    static std::string folder = std::filesystem::temp_directory_path() / "brightlane-goals-XXXXXX";
    require(mkdtemp(folder.data()) != nullptr, folder);
    std::atexit([] { std::filesystem::remove_all(folder); });
    setenv("HOME", folder.c_str(), 1);
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) unsetenv(name);
    folder_ = folder;
  }

  std::string at(const std::string& name) const { return folder_ + "/" + name; }

 private:
  std::string folder_;
};
