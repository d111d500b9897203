#pragma once

#include <string>
#include <vector>

struct ProcessorFeature {
  std::string name;
  bool usable = false;  ///< by programs: the processor has it and the system lets it be used
};

struct ProcessorInfo {
  std::string name;
  int family = 0;
  int model = 0;
  int stepping = 0;
  int threads = 0;  ///< that run at the same time
  std::vector<ProcessorFeature> features;
};

ProcessorInfo identifyProcessor();
