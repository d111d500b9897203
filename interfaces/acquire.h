#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "platform/geometry.h"

// What crosses the border between a host and an acquire module. A host calls the module's entry point once
// for each step of an acquisition; both work on one `AcquireRecord`, which belongs to the host.

/// A four-character code with its first character in the most significant byte.
constexpr std::uint32_t hostCode(const char (&text)[5]) {
  std::uint32_t code = 0;
  for (int i = 0; i < 4; ++i) code = code << 8 | static_cast<unsigned char>(text[i]);
  return code;
}

/// Number with 16 bits behind the point.
using Fixed = std::int32_t;

/// A block of the host's memory. The module asks for it and fills it; the host owns it.
using HostHandle = void**;

/// A picture in memory. A sample lies at `base` + row x `rowBytes` + column x `columnBytes` + plane x
/// `planeBytes`.
struct HostPixelMap {
  std::int32_t version = 1;
  std::int32_t top = 0, left = 0, bottom = 0, right = 0;
  std::int32_t imageMode = 3;  ///< red, green, blue
  std::int32_t rowBytes = 0, columnBytes = 0, planeBytes = 0;
  void* base = nullptr;
};

/// The host draws the part `source` of a `HostPixelMap` in the monitor's colours, and answers 0 when it has.
/// Windows are painted from memory, so `platformContext` is a second `HostPixelMap`: the one to draw into.
using HostDisplayPixels = std::int16_t (*)(const void* pixels, const ShortRect* source, std::int32_t row,
                                           std::int32_t column, void* platformContext);

enum class AcquireSelector : std::int16_t {
  about = 0,
  start = 1,
  proceed = 2,
  finish = 3,
  prepare = 4,
  finalize = 5
};

/// The host shows a text of its own for negative results; positive ones end the acquisition silently.
enum AcquireResult : std::int16_t {
  acquireDone = 0,
  acquireStopped = 1,  ///< by the user, by a call within a call, or after the module's own message
  acquireBadParameters = -30000,
  acquireNoSource = -30001,
  acquireSourceTrouble = -30002,
  acquireNoMemory = -108,
};

enum class ImageMode : std::int16_t {
  bitmap = 0,
  grey = 1,
  rgb = 3,
  cmyk = 4,
  lab = 9,
  grey16 = 10,
  rgb48 = 11,
  lab48 = 12,
  cmyk64 = 13,
};

/// Gamma, then the x and y chromaticities of red, green, blue and white; a gamma of 0 says nothing.
struct HostMonitor {
  Fixed gamma, redX, redY, greenX, greenY, blueX, blueY, whiteX, whiteY;
};

/// One request to the host's colour services.
struct ColorServicesInfo {
  std::int32_t infoSize;
  std::int16_t selector;  ///< 0 lets the user choose a colour, 1 converts one
  std::int16_t sourceSpace, resultSpace;
  std::uint8_t gamutInfoValid, inGamut;
  std::int16_t colorComponents[4];
};

enum class HostColorSpace : std::int16_t { rgb = 0, cmyk = 2, lab = 3, hsl = 5 };

struct HandleProcs {
  HostHandle (*newProc)(std::int32_t size);
  void (*disposeProc)(HostHandle);
  void* (*lockProc)(HostHandle, std::uint8_t moveHigh);
  void (*unlockProc)(HostHandle);
};

/// Fields of the host are set before the call; those of the module during the call that the comment names.
struct AcquireRecord {
  std::int32_t serialNumber;
  std::uint8_t (*abortProc)();
  void (*progressProc)(std::int32_t done, std::int32_t total);
  std::int32_t maxData;  ///< memory that the host grants; `prepare` lowers it

  // set by `start`, for the whole image
  ImageMode imageMode;
  ShortPoint imageSize;
  std::int16_t depth, planes;
  Fixed imageHRes, imageVRes;
  std::uint8_t redLUT[256], greenLUT[256], blueLUT[256];

  // set by `proceed`, for one block of rows; no data means that the image is complete
  void* data;
  ShortRect theRect;
  std::int16_t loPlane, hiPlane;
  std::int16_t colBytes;
  std::int32_t rowBytes, planeBytes;

  std::uint8_t filename[256];  ///< length byte and text; set by `start`, may be empty
  std::int16_t vRefNum;

  std::uint32_t hostSig;
  void* hostProc;
  std::int32_t hostModes;
  std::int16_t planeMap[16];
  std::uint8_t canTranspose, needTranspose;
  HostMonitor monitor;
  const std::uintptr_t* platformData;  ///< the native handle of the host's window; 0 for none
  std::uint8_t acquireAgain;           ///< the module wants another `start` for a further image
  std::uint8_t canFinalize;
  HostDisplayPixels displayPixels;
  const HandleProcs* handleProcs;
  std::uint8_t wantFinalize;
  std::int16_t (*colorServices)(ColorServicesInfo*);
  std::int16_t (*advanceState)();  ///< takes the delivered block at once

  HostHandle iCCprofileData;
  std::int32_t iCCprofileSize;
  std::int32_t canUseICCProfiles;

  std::uint32_t launcherRequest;  ///< behind the published fields: `serviceDialogRequest` or 0
  const char* launcherPicture;    ///< only the launcher has this field: the file to begin with, or null
};
static_assert(std::is_trivially_copyable_v<AcquireRecord>);

/// Values of `hostSig` that the plug-in knows.
namespace host_signature {
inline constexpr std::uint32_t imageEditor = hostCode("8BIM");
inline constexpr std::uint32_t launcher = hostCode("BLAp");
inline constexpr std::uint32_t hotFolderLauncher = hostCode("ZEVa");
inline constexpr std::uint32_t directLauncher = hostCode("RUDo");
inline constexpr std::uint32_t interleavedPixels = hostCode("PPUB");
}  // namespace host_signature

inline constexpr std::uint32_t serviceDialogRequest = hostCode("BLSD");

/// `data` is a variable of the host, null at first. The module keeps its state between calls in a block that
/// it allocates with `std::calloc` and stores there; the host releases it with `std::free` after the last
/// call.
using AcquireEntryPoint = void (*)(std::int16_t selector, AcquireRecord* record, void** data,
                                   std::int16_t* result);
