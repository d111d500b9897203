#pragma once

#include <cups/cups.h>
#include <gtest/gtest.h>
#include <pwd.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <functional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "platform/files/files.h"

/// What a shell command writes.
inline std::string outputOfCommand(const std::string& command) {
  std::string output;
  FILE* pipe = popen(command.c_str(), "r");
  std::array<char, 4096> chunk;
  while (const std::size_t count = std::fread(chunk.data(), 1, chunk.size(), pipe))
    output.append(chunk.data(), count);
  pclose(pipe);
  return output;
}

/// A page as a printer's driver gets it: 8-bit RGB rows of the printable area.
struct PrintedRaster {
  int width = 0, height = 0;
  double pixelsPerMillimeter = 0;
  double left = 0, top = 0;  ///< The first pixel's corner lies here, in millimetres from the sheet's.
  std::string samples;

  /// The colour at a place in millimetres from the upright sheet's top left corner.
  std::array<int, 3> at(double x, double y) const {
    const auto column = std::size_t(std::clamp(int((x - left) * pixelsPerMillimeter), 0, width - 1));
    const auto row = std::size_t(std::clamp(int((y - top) * pixelsPerMillimeter), 0, height - 1));
    const auto* pixel =
        reinterpret_cast<const unsigned char*>(samples.data()) + (row * std::size_t(width) + column) * 3;
    return {pixel[0], pixel[1], pixel[2]};
  }
};

/// A CUPS server of the test's own with the queue "photo", for this process and those that it starts. The
/// queue offers A4 (with margins of 9, 18, 27 and 36 points from the left round to the bottom), A3,
/// "4x6.Borderless", the media types "Plain" and "Glossy", 300 or 720 dpi, colours or greys, sorted copies,
/// and one or both sides. One lives at a time.
class TestPrintServer {
 public:
  TestPrintServer() {
    std::filesystem::remove_all(folder());
    for (const char* name : {"spool", "cache", "state", "temp"}) EXPECT_TRUE(createFolderTree(at(name)));
    writeConfiguration();
    setenv("CUPS_SERVER", at("socket").c_str(), 1);
    cupsSetServer(at("socket").c_str());
    start();
    EXPECT_TRUE(waitUntil([] { return outputOfCommand("LC_ALL=C lpstat -r").find("is running") != npos; }));
    addQueue("photo");
  }
  ~TestPrintServer() {
    stop();
    std::filesystem::remove_all(folder());
  }
  TestPrintServer(const TestPrintServer&) = delete;
  TestPrintServer& operator=(const TestPrintServer&) = delete;

  /// `more` are further arguments of lpadmin, such as "-o PageSize=A3".
  void addQueue(const std::string& name, const std::string& more = {}) {
    administer("lpadmin -p " + name + " -E -v file://" + at("out.ras") + " -P " + at("photo.ppd") + " " +
               more);
  }
  /// Runs one of the server's tools, such as "cupsreject photo".
  void administer(const std::string& command) {
    const std::string said = outputOfCommand("PATH=$PATH:/usr/sbin " + command + " 2>&1 && echo succeeded");
    EXPECT_TRUE(said.ends_with("succeeded\n")) << command << ": " << said;
  }
  /// A frozen server takes connections and answers nothing.
  void freeze(bool frozen) { kill(process_, frozen ? SIGSTOP : SIGCONT); }
  void stop() {
    if (process_ <= 0) return;
    kill(-process_, SIGKILL);
    waitpid(std::exchange(process_, 0), nullptr, 0);
  }

  int jobCount() const { return int(std::ranges::count(outputOfCommand("lpstat -W all -o"), '\n')); }
  /// The path of the PDF file of a job; the first job is number 1.
  std::string document(int job) const {
    const std::string number = std::to_string(job);
    return at("spool/d" + std::string(5 - number.size(), '0') + number + "-001");
  }
  /// The options that the filters were given for a job, parted by blanks.
  std::string options(int job) const {
    waitForJobs();
    const std::string log = readTextFile(at("error_log")).value_or("");
    const std::size_t start = log.find("[Job " + std::to_string(job) + "] argv[5]=");
    return start == npos ? "" : log.substr(start, log.find('\n', start) - start);
  }
  /// Waits for the last job and gives its pages.
  std::vector<PrintedRaster> printedPages() const {
    waitForJobs();
    const std::string file = readTextFile(at("out.ras")).value_or("");
    constexpr std::size_t markSize = 4, headerSize = 1796;
    std::vector<PrintedRaster> pages;
    for (std::size_t place = markSize; place + headerSize < file.size();) {
      PrintedRaster page = rasterOfHeader(file.data() + place);
      page.samples = file.substr(place + headerSize, std::size_t(page.width) * std::size_t(page.height) * 3);
      place += headerSize + page.samples.size();
      pages.push_back(std::move(page));
    }
    return pages;
  }

 private:
  static constexpr auto npos = std::string::npos;

  /// Each thread of the library remembers its server, so all servers of a process have the same socket.
  static std::string folder() { return "/tmp/bl-test-cups-" + std::to_string(getpid()); }
  static std::string at(const std::string& name) { return folder() + "/" + name; }

  static bool waitUntil(const std::function<bool()>& isDone) {
    for (int attempt = 0; attempt < 2400; ++attempt) {
      if (isDone()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return false;
  }
  static void waitForJobs() {
    EXPECT_TRUE(waitUntil([] { return outputOfCommand("lpstat -o").empty(); }));
  }

  static PrintedRaster rasterOfHeader(const char* header) {
    enum Offset { resolution = 276, imagingBox = 284, pageHeight = 356, width = 372, height = 376 };
    const auto number = [&](int offset) {
      std::int32_t value = 0;
      std::memcpy(&value, header + offset, sizeof value);
      return value;
    };
    constexpr double millimetersPerPoint = 25.4 / 72;
    return {number(width),
            number(height),
            number(resolution) / 25.4,
            number(imagingBox) * millimetersPerPoint,
            (number(pageHeight) - number(imagingBox + 12)) * millimetersPerPoint,
            {}};
  }

  static void writeConfiguration() {
    EXPECT_TRUE(writeTextFile(at("cupsd.conf"),
                              "Listen " + at("socket") +
                                  "\nLogLevel debug\nMaxLogSize 0\nPreserveJobFiles Yes\nBrowsing No\n"
                                  "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n"));
    EXPECT_TRUE(writeTextFile(at("cups-files.conf"),
                              "FileDevice Yes\nServerRoot " + folder() + "\nRequestRoot " + at("spool") +
                                  "\nCacheDir " + at("cache") + "\nStateDir " + at("state") + "\nTempDir " +
                                  at("temp") + "\nPrintcap " + at("printcap") + "\nAccessLog " +
                                  at("access_log") + "\nErrorLog " + at("error_log") + "\nPageLog " +
                                  at("page_log") + "\n"));
    EXPECT_TRUE(writeTextFile(at("photo.ppd"), ppd));
  }

  void start() {
    const passwd* nobody = getuid() == 0 ? getpwnam("nobody") : nullptr;
    if (nobody) outputOfCommand("chown -R nobody " + folder());
    const std::string main = at("cupsd.conf"), files = at("cups-files.conf");
    process_ = fork();
    if (process_ != 0) return;
    setpgid(0, 0);
    if (nobody && (syscall(SYS_setgroups, 0, nullptr) != 0 || setgid(nobody->pw_gid) != 0 ||
                   setuid(nobody->pw_uid) != 0))
      _exit(1);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    execl("/usr/sbin/cupsd", "cupsd", "-f", "-c", main.c_str(), "-s", files.c_str(), nullptr);
    _exit(1);
  }

  static constexpr const char* ppd = R"ppd(*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "PHOTO.PPD"
*Manufacturer: "Test"
*Product: "(Photo)"
*ModelName: "Photo"
*ShortNickName: "Photo"
*NickName: "Photo"
*PSVersion: "(3010.000) 0"
*ColorDevice: True
*DefaultColorSpace: RGB
*cupsFilter: "application/vnd.cups-raster 0 -"
*OpenUI *PageSize/Paper: PickOne
*OrderDependency: 10 AnySetup *PageSize
*DefaultPageSize: A4
*PageSize A4/A4: "<</PageSize[595 842]/ImagingBBox null>>setpagedevice"
*PageSize A3/A3: "<</PageSize[842 1191]/ImagingBBox null>>setpagedevice"
*PageSize 4x6.Borderless/4 x 6 borderless: "<</PageSize[288 432]/ImagingBBox null>>setpagedevice"
*CloseUI: *PageSize
*OpenUI *PageRegion/Paper: PickOne
*OrderDependency: 10 AnySetup *PageRegion
*DefaultPageRegion: A4
*PageRegion A4/A4: "<</PageSize[595 842]/ImagingBBox null>>setpagedevice"
*PageRegion A3/A3: "<</PageSize[842 1191]/ImagingBBox null>>setpagedevice"
*PageRegion 4x6.Borderless/4 x 6 borderless: "<</PageSize[288 432]/ImagingBBox null>>setpagedevice"
*CloseUI: *PageRegion
*DefaultImageableArea: A4
*ImageableArea A4: "9 36 568 824"
*ImageableArea A3: "9 9 833 1182"
*ImageableArea 4x6.Borderless: "0 0 288 432"
*DefaultPaperDimension: A4
*PaperDimension A4: "595 842"
*PaperDimension A3: "842 1191"
*PaperDimension 4x6.Borderless: "288 432"
*OpenUI *MediaType/Media type: PickOne
*OrderDependency: 10 AnySetup *MediaType
*DefaultMediaType: Plain
*MediaType Plain/Plain paper: "<</MediaType(Plain)>>setpagedevice"
*MediaType Glossy/Glossy paper: "<</MediaType(Glossy)>>setpagedevice"
*CloseUI: *MediaType
*OpenUI *Resolution/Resolution: PickOne
*OrderDependency: 10 AnySetup *Resolution
*DefaultResolution: 300dpi
*Resolution 300dpi/300 dpi: "<</HWResolution[300 300]>>setpagedevice"
*Resolution 720dpi/720 dpi: "<</HWResolution[720 720]>>setpagedevice"
*CloseUI: *Resolution
*OpenUI *ColorModel/Colour: PickOne
*OrderDependency: 10 AnySetup *ColorModel
*DefaultColorModel: RGB
*ColorModel RGB/RGB: "<</cupsColorOrder 0/cupsColorSpace 1/cupsBitsPerColor 8>>setpagedevice"
*ColorModel Gray/Grey: "<</cupsColorOrder 0/cupsColorSpace 18/cupsBitsPerColor 8>>setpagedevice"
*CloseUI: *ColorModel
*OpenUI *Collate/Collate: Boolean
*OrderDependency: 10 AnySetup *Collate
*DefaultCollate: False
*Collate True/True: "<</Collate true>>setpagedevice"
*Collate False/False: "<</Collate false>>setpagedevice"
*CloseUI: *Collate
*OpenUI *OutputOrder/Output order: PickOne
*OrderDependency: 10 AnySetup *OutputOrder
*DefaultOutputOrder: Normal
*OutputOrder Normal/Normal: ""
*OutputOrder Reverse/Reverse: ""
*CloseUI: *OutputOrder
*OpenUI *Duplex/Sides: PickOne
*OrderDependency: 10 AnySetup *Duplex
*DefaultDuplex: None
*Duplex None/One: "<</Duplex false>>setpagedevice"
*Duplex DuplexNoTumble/Both: "<</Duplex true/Tumble false>>setpagedevice"
*CloseUI: *Duplex
)ppd";

  pid_t process_ = 0;
};
