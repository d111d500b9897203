#pragma once

#include <cstddef>
#include <cstdint>

// What the library `Netporter` offers: one export that does one service, with its dialogs, on the interface
// thread. The library finds the server in the configuration.

enum class NetporterCommand : std::int32_t {
  update = 2,
  upgradePage = 3,
  toolsPage = 4,
  welcome = 5,
  referenceFile = 6,
  movie = 8,
  withdrawn = 10  ///< It always fails.
};

enum class NetporterResult : std::int32_t { done = 0, failed = 4, wrongSize = 7, unknownCommand = 11 };

/// A text may fill its field without a zero behind it.
struct NetporterRequest {
  static constexpr std::int32_t german = 2, kstStudio = 74;

  std::int32_t size = 780;
  NetporterCommand command{};
  std::int32_t language = german;
  std::int32_t product = kstStudio;
  std::int32_t editionLevel = 0;  ///< 0, 1 or 2
  std::int32_t pluginKind = 0;    ///< 0 is a plug-in of an image editor, 1 a TWAIN source.
  char editionTag[32] = {};
  char reserved1[40] = {};
  char version[16] = {};
  std::uint8_t showsWelcomeAtStart = 0;  ///< The welcome dialog gives the user's choice back here.
  char reserved2[7] = {};
  char referenceName[256] = {};
  char folderOrMovie[256] = {};  ///< The reference file goes to this folder.
  char reserved3[17] = {};
  char editionName[64] = {};
  char productTitle[67] = {};
};
static_assert(sizeof(NetporterRequest) == 780 && offsetof(NetporterRequest, version) == 96 &&
              offsetof(NetporterRequest, showsWelcomeAtStart) == 112 &&
              offsetof(NetporterRequest, referenceName) == 120 &&
              offsetof(NetporterRequest, folderOrMovie) == 376 &&
              offsetof(NetporterRequest, editionName) == 649 &&
              offsetof(NetporterRequest, productTitle) == 713);

/// `Netporter_Dispatch`
using NetporterDispatchExport = NetporterResult(NetporterRequest* request);
