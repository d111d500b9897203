// Downloads over the loopback address, with their real dialogs. The server runs in this process, so its work
// and its memory count too.

#include <QApplication>
#include <QElapsedTimer>
#include <QTimer>

#include "bench/goal.h"
#include "netservices/testing/test_server.h"
#include "netservices/ui/download_dialog.h"
#include "netservices/ui/update_wizard.h"
#include "widgets/dialog_driver.h"

namespace {

using Page = CblUpdateWizard::Page;

// These are 209,715,200 and 102,400 bytes. The first is the size behind the goal for 200 MB.
constexpr std::int64_t updateBytes = 200 << 20, referenceBytes = 100 << 10;

// A POST gets the offer of an update, whose address leads to a GET that falls through to the large
// size. Only paths below /getit8/ get the small one. The reply carries a length in place of the
// content.
TestReply answerOf(const std::string& request) {
  if (request.starts_with("POST")) return TestReply::of("<UPDATE>T</UPDATE><URL>/update.deb</URL>");
  const std::int64_t size = request.starts_with("GET /getit8/") ? referenceBytes : updateBytes;
  return {TestReply::head(200, TestReply::lengthHeader(size)), size};
}

/// Notes the longest time for which the interface didn't answer.
class PauseWatch {
 public:
  PauseWatch() {
    // `restart` returns the time since the last tick and begins anew, so a pause is noted by the
    // first tick after it. Ticks need the event loop, so none comes before `since_` has started.
    tick_.callOnTimeout([this] { longest = std::max(longest, double(since_.restart())); });
    tick_.start(2);
    since_.start();
  }
  double longest = 0;

 private:
  QTimer tick_;
  QElapsedTimer since_;
};

// Presses Next and turns the event loop until the page is reached. The error page ends the
// program, as the wait might otherwise never end.
void goOnTo(CblUpdateWizard& wizard, Page page) {
  wizard.sendCommand(CblUpdateWizard::next);
  while (wizard.page() != page) {
    require(wizard.page() != Page::error, "the wizard");
    // Sleeps until an event arrives, so that waiting takes no processor time from the server in
    // the same process.
    QApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
}

double cancelMilliseconds(const ServiceCaller& caller) {
  CblUpdateWizard wizard(nullptr, caller);
  wizard.show();
  goOnTo(wizard, Page::offer);
  goOnTo(wizard, Page::downloading);
  QElapsedTimer sinceAnswer;
  // This must be set up before the command is sent, because the question opens and is answered
  // while `sendCommand` runs. The clock starts at the answer, so the time to open the question
  // doesn't count.
  whenDialogOpens([&](CblDialog& question) {
    sinceAnswer.start();
    clickText(question, "OK");
  });
  wizard.sendCommand(cancelCommand);
  require(wizard.page() == Page::error, "the cancel");
  return double(sinceAnswer.elapsed());
}

}  // namespace

int main(int argumentCount, char** arguments) {
  const GoalHome home;
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const QApplication application(argumentCount, arguments);
  // The server comes first, since the caller needs its address.
  const TestServer server(answerOf);
  const ServiceCaller caller({}, server.address());
  CblUpdateWizard wizard(nullptr, caller);
  wizard.show();
  // Lets the window appear before the watch for pauses begins.
  QApplication::processEvents();

  PauseWatch pauses;
  goal("a reference file", millisecondsOf([&] {
         require(downloadReferenceFile(nullptr, caller, "R1", home.at("")), "the reference");
       }),
       300, "ms");
  goOnTo(wizard, Page::offer);
  double time = 0;
  // One download gives both figures: the time is taken inside the work whose memory is measured.
  const double memory = addedMegabytes([&] { time = millisecondsOf([&] { goOnTo(wizard, Page::saved); }); });
  goal("an update of 200 MB", time, 2000, "ms");
  goal("its memory", memory, 30, "MB");
  goal("longest pause of the interface", pauses.longest, 100, "ms");
  goal("cancel", cancelMilliseconds(caller), 200, "ms");
  return goalsResult();
}
