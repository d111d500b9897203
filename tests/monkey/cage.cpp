#include "tests/monkey/cage.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QDesktopServices>
#include <QObject>
#include <QUrl>
#include <csignal>
#include <filesystem>

namespace {

/// A picture that is enlarged a hundred times meets a full disk.
constexpr rlim_t largestFile = 200'000'000;

class LinkSink : public QObject {
  Q_OBJECT
 public slots:
  void take(const QUrl&) {}
};

bool allow(int rules, const std::string& path, std::uint64_t access) {
  const landlock_path_beneath_attr rule{access, open(path.c_str(), O_PATH | O_CLOEXEC)};
  const bool isAdded = syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
  close(rule.parent_fd);
  return isAdded;
}

bool writeOnlyIn(const std::string& folder) {
  std::uint64_t writing = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_REMOVE_DIR |
                          LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_DIR |
                          LANDLOCK_ACCESS_FS_MAKE_REG | LANDLOCK_ACCESS_FS_MAKE_SOCK |
                          LANDLOCK_ACCESS_FS_MAKE_FIFO | LANDLOCK_ACCESS_FS_MAKE_SYM;
  if (syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) >= 2)
    writing |= LANDLOCK_ACCESS_FS_REFER;
  landlock_ruleset_attr forbidden{};
  forbidden.handled_access_fs = writing | LANDLOCK_ACCESS_FS_EXECUTE;
  const int rules = int(syscall(SYS_landlock_create_ruleset, &forbidden, sizeof forbidden, 0));
  if (rules < 0) return false;
  const bool isLocked =
      allow(rules, folder, writing) && allow(rules, "/dev/null", LANDLOCK_ACCESS_FS_WRITE_FILE) &&
      prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && syscall(SYS_landlock_restrict_self, rules, 0) == 0;
  close(rules);
  return isLocked;
}

/// Only this process sees it. In a system below another one's folder it wouldn't find its own program any
/// more.
void mountCard(const std::string& folder) {
  std::filesystem::create_directory(folder);
  struct statx root {};
  const bool hasOwnRoot = statx(AT_FDCWD, "/", 0, STATX_BASIC_STATS, &root) == 0 &&
                          (root.stx_attributes & STATX_ATTR_MOUNT_ROOT) != 0;
  if (hasOwnRoot && unshare(CLONE_NEWNS) == 0 &&
      mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0)
    mount(folder.c_str(), folder.c_str(), nullptr, MS_BIND, nullptr);
}

}  // namespace

bool lockInto(const std::string& home) {
  namespace fs = std::filesystem;
  fs::remove_all(home);
  fs::create_directories(home);
  fs::permissions(home, fs::perms::owner_all);
  mountCard(home + "/Card");
  fs::current_path(home);
  for (const char* name : {"HOME", "XDG_RUNTIME_DIR", "TMPDIR"}) setenv(name, home.c_str(), 1);
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) unsetenv(name);
  setenv("CUPS_SERVER", (home + "/no-print-server").c_str(), 1);
  // Printers of the network are found through the system's bus, and the desktop's bus opens links.
  for (const char* name : {"DBUS_SYSTEM_BUS_ADDRESS", "DBUS_SESSION_BUS_ADDRESS"})
    setenv(name, ("unix:path=" + home + "/no-bus").c_str(), 1);

  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit limit{largestFile, largestFile};
  setrlimit(RLIMIT_FSIZE, &limit);
  return writeOnlyIn(home);
}

void ignoreLinks() {
  static LinkSink sink;
  for (const char* scheme : {"file", "http", "https", "mailto"})
    QDesktopServices::setUrlHandler(scheme, &sink, "take");
}

#include "cage.moc"
