#include "tests/monkey/watchdog.h"

#include <csignal>
#include <iostream>

using namespace std::chrono_literals;

Watchdog::Watchdog(std::chrono::seconds patience)
    : thread_([this, patience, watched = pthread_self()](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(1s)) {
          if (++hunger_ <= patience.count()) continue;
          std::cerr << "The program hangs." << std::endl;
          pthread_kill(watched, SIGABRT);
          return;
        }
      }) {}
