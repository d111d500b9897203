#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#define TARGET(name) extern "C" int feed_##name(const std::uint8_t* data, std::size_t size);
#include "targets.inc"
#undef TARGET

/// Feeds each file of a folder to the target that its name begins with. Run-time checks tell what goes wrong.
int main(int, char** arguments) {
  const std::map<std::string, int (*)(const std::uint8_t*, std::size_t)> targets{
#define TARGET(name) {#name, feed_##name},
#include "targets.inc"
  };
  for (const auto& entry : std::filesystem::directory_iterator(arguments[1])) {
    const std::string name = entry.path().filename();
    std::printf("%s\n", name.c_str());
    std::fflush(stdout);
    std::ifstream file(entry.path(), std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
    const std::vector<std::uint8_t> data(bytes.begin(), bytes.end());
    targets.at(name.substr(0, name.find('-')))(data.data(), data.size());
  }
}
