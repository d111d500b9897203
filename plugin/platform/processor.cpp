#include "platform/processor.h"

#include <cstdlib>
#include <fstream>
#include <map>
#include <thread>

namespace {

/// What the system says about the first processor: "model name : ...".
std::map<std::string, std::string> readProcessorFields() {
  std::map<std::string, std::string> fields;
  std::ifstream file("/proc/cpuinfo");
  for (std::string line; std::getline(file, line) && !line.empty();) {
    const std::size_t colon = line.find(':');
    if (colon == std::string::npos || colon + 2 > line.size()) continue;
    fields[line.substr(0, line.find_last_not_of("\t ", colon - 1) + 1)] = line.substr(colon + 2);
  }
  return fields;
}

}  // namespace

ProcessorInfo identifyProcessor() {
  auto fields = readProcessorFields();
  const auto number = [&](const char* field) { return std::atoi(fields[field].c_str()); };
  const std::string flags = " " + fields["flags"] + " ";
  const auto feature = [&](const char* name, const std::string& flag) {
    return ProcessorFeature{name, flags.find(" " + flag + " ") != std::string::npos};
  };
  return {.name = fields["model name"],
          .family = number("cpu family"),
          .model = number("model"),
          .stepping = number("stepping"),
          .threads = static_cast<int>(std::thread::hardware_concurrency()),
          .features = {feature("SSE2", "sse2"), feature("SSE4.2", "sse4_2"), feature("AVX", "avx"),
                       feature("AVX2", "avx2"), feature("AVX-512", "avx512f")}};
}
