/*
 * Runs whole requests through `dispatchService` against a local server, with a home folder and a
 * browser of the test's own. The tests compare the result, the files on the desktop, the requests
 * that arrived and the addresses that were opened. One test uses `Transfer` directly, to set a
 * short patience.
 */
#include "netservices/ui/dispatch.h"

#include <gmock/gmock.h>

#include <QElapsedTimer>
#include <QTest>

#include "netservices/testing/test_services.h"
#include "netservices/transfer.h"
#include "netservices/ui/welcome_dialog.h"
#include "platform/files/folders.h"
#include "platform/internet_server.h"
#include "platform/record_text.h"
#include "widgets/dialog_driver.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Each request gets its own copy, as sending uses up the filler count.
TestServer::Answerer always(const TestReply& reply) {
  return [reply](const std::string&) { return reply; };
}

class Services : public ServicesTest {
 protected:
  NetporterResult fetchReference(const std::string& name) const {
    NetporterRequest request = requestFor(NetporterCommand::referenceFile);
    textToField(name, request.referenceName);
    textToField(at("Desktop"), request.folderOrMovie);
    return dispatchService(request);
  }
  // The copy lets a test pass a temporary, which `dispatchService` can't take because it may write
  // to the request.
  static NetporterResult dispatch(NetporterRequest request) { return dispatchService(request); }
};

TEST_F(Services, OnlyAnHttpsHostIsAServer) {
  for (const auto& [setting, server] : {std::pair("example.com/", "https://example.com"),
                                        {"https://example.com:8443", "https://example.com:8443"},
                                        {"http://example.com", ""},
                                        {"me:secret@example.com", ""},
                                        {"example.com/path", ""},
                                        {"", ""}}) {
    put(".config/Tervane Roreriz/Brightlane.ini", std::string("[Internet]\nserver = ") + setting);
    EXPECT_EQ(configuredServer(), server) << setting;
  }
  // The loop's last setting is empty, so there is no server now.
  EXPECT_EQ(dispatch(requestFor(NetporterCommand::update)), NetporterResult::failed);
  // The size is checked first, so the other fields don't matter.
  EXPECT_EQ(dispatch({.size = 779}), NetporterResult::wrongSize);
  EXPECT_EQ(dispatch(requestFor(NetporterCommand(9))), NetporterResult::unknownCommand);
  EXPECT_EQ(dispatch(requestFor(NetporterCommand(10))), NetporterResult::failed);
}

TEST_F(Services, AReferenceFileArrivesAlsoWithoutALengthAndBehindARedirect) {
  const TestServer server([](const std::string& request) {
    // The space at the end closes the path. A question mark that wasn't encoded would begin a
    // query, and the name wouldn't match.
    if (request.starts_with("GET /getit8/R%201%3F.txt "))
      return TestReply::of("moved", 302, "Location: /new\r\nSet-Cookie: a=b\r\n");
    // There is no length, so the end of the connection ends the file.
    return TestReply{TestReply::head(200) + "colours"};
  });
  server.becomeConfigured();
  // The older file has to be replaced, not joined by one with a number.
  put("Desktop/R 1?.txt", "older");
  EXPECT_EQ(fetchReference("R 1?"), NetporterResult::done);
  EXPECT_EQ(desktop(), (Files{{"R 1?.txt", "colours"}}));
  // The second request follows the redirect and must not bring back the cookie that came with it.
  EXPECT_THAT(server.requests(), ElementsAre(HasSubstr("user-agent: Brightlane Download\r\n"),
                                             testing::Not(HasSubstr("cookie"))));
  // These names fail before anything is sent: the count below is still 2.
  for (const char* name : {"../x", "", "a\\b.txt"}) EXPECT_EQ(fetchReference(name), NetporterResult::failed);
  // Qt may open a spare connection for the redirect, so the requests are counted.
  EXPECT_THAT(server.requests(), testing::SizeIs(2));
}

TEST_F(Services, AFailedOrCancelledReferenceLeavesTheOneThatWasThere) {
  put("Desktop/R1.txt", "good");
  // It sends 4 bytes without a length and stays open, so the client can't know whether more will
  // come.
  const TestReply silent{TestReply::head(200) + "half", 0, true};
  // The first answer is whole and has the status 200, yet it must fail. The others have a bad
  // status, stop after 4 of 9 bytes, never end, or fall silent.
  for (const TestReply& reply : {TestReply::of("<b>File not found</b>"), TestReply::of("Oops", 500),
                                 TestReply{TestReply::head(200, TestReply::lengthHeader(9)) + "half"},
                                 TestReply{TestReply::head(200), TestReply::endless}, silent}) {
    const TestServer server(always(reply));
    server.becomeConfigured();
    // Only the silent answer needs someone to cancel it; the others fail by themselves.
    if (reply.staysOpen) {
      whenDialogOpens([&](CblDialog& dialog) {
        // Once the request has arrived, closing the dialog interrupts a transfer that is under
        // way.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !server.requests().empty(); }));
        dialog.close();
      });
    }
    EXPECT_EQ(fetchReference("R1.txt"), NetporterResult::failed) << reply.bytes;
    EXPECT_EQ(desktop(), (Files{{"R1.txt", "good"}}));
  }
}

TEST_F(Services, ATransferGivesUpOnSilenceAndTriesARefusedConnectionTwice) {
  // Gives the reason of the failure. The waiting runs the event loop, which the transfer needs,
  // and the transfer ends with the return.
  const auto failureAt = [](const std::string& address) {
    std::optional<Outcome> end;
    const Transfer transfer(
        {.address = QString::fromStdString(address), .mostBytes = 9, .patience = std::chrono::seconds(1)},
        {[](const QByteArray&) {}, [&](const Outcome& outcome) { end = outcome; }});
    return QTest::qWaitFor([&] { return end.has_value(); }, 20'000) ? end->reason : "no end";
  };
  // The server takes the request and never answers, so the patience of one second runs out.
  std::optional<TestServer> server(std::in_place, always({.staysOpen = true}));
  const std::string address = server->address();
  EXPECT_EQ(failureAt(address), "Der Server antwortet nicht.");
  // Nothing listens on the port any more, so the system refuses connections there.
  server.reset();
  QElapsedTimer time;
  time.start();
  EXPECT_EQ(failureAt(address), "Der Server ist nicht erreichbar.");
  // A single try would fail almost at once. The pause between two is 1000 ms, and 900 leaves room
  // for an inexact timer.
  EXPECT_GT(time.elapsed(), 900);
}

TEST_F(Services, TheWelcomeDialogLeadsToThePagesAndGivesItsBoxBack) {
  const TestServer server(always({}));
  // This setting also names a folder for documents, which is still missing when the first dialog
  // opens.
  put(".config/Tervane Roreriz/Brightlane.ini",
      "[Internet]\nserver = " + server.address() + "\n[Documentation]\npath = " + at("docs"));
  NetporterRequest request = requestFor(NetporterCommand::welcome);
  request.showsWelcomeAtStart = 1;
  whenDialogOpens([](CblDialog& dialog) {
    using enum CblWelcomeDialog::Item;
    for (const int id : {features, documentation, tips, document, showAtStart, proceed}) click(dialog, id);
  });
  EXPECT_EQ(dispatchService(request), NetporterResult::done);
  // The click turned the box from 1 to 0; the second dialog turns it back.
  EXPECT_EQ(request.showsWelcomeAtStart, 0);

  // Now there are local documents, so the second dialog opens a file instead of a page.
  put("docs/Upgrade_KSTStudio.pdf");
  put("docs/Press_KSTStudio.pdf");
  whenDialogOpens([](CblDialog& dialog) {
    for (const int id : {CblWelcomeDialog::document, CblWelcomeDialog::showAtStart}) click(dialog, id);
    // The dialog is closed without `proceed`, and the box's new state must count all the same.
    dialog.close();
  });
  dispatchService(request);
  EXPECT_EQ(request.showsWelcomeAtStart, 1);
  dispatch(requestFor(NetporterCommand::toolsPage));

  const std::string site = server.address(), page = site + "/checkonline/de.html?keyword=";
  // The version "6.6 &2" arrives encoded. Kind and level are 0 and give the first word of their
  // lists.
  const std::string caller = "&version=6.6%20%262&pluginType=PP&versionLevel=Qv&project=74&os=linux";
  EXPECT_THAT(browser.opened,
              ElementsAre(site + "/highlights/v6all/de.html", site + "/show/pdfs/de.html",
                          site + "/forum/viewforum.php?f=22", page + "GetUpgrade" + caller,
                          "file://" + at("docs/Press_KSTStudio.pdf"), page + "GetTools" + caller));
  // The pages go to the browser, so the program itself never connects.
  EXPECT_EQ(server.connections, 0);
}

TEST_F(Services, ThePlayerGetsTheMovieAsOneArgumentThatEndsWithItsField) {
  NetporterRequest request = requestFor(NetporterCommand::movie);
  // The first part has 8 characters, so the text fills the field to its last byte and leaves no
  // room for a closing zero.
  const std::string movie = "a\" $(b) " + std::string(sizeof request.folderOrMovie - 8, 'c');
  movie.copy(request.folderOrMovie, movie.size());
  // This mark would show up in the argument if reading ran on into the reserved field.
  request.reserved3[0] = '!';
  EXPECT_EQ(dispatch(request), NetporterResult::done) << "There is no player yet.";

  const std::string player = joinPath(getModuleFolder(), "QTPlayerBL");
  // The script writes a bar after each argument, so a split at a space would show. Quotes and
  // "$(b)" come through unchanged only if no shell reads them.
  ASSERT_TRUE(writeTextFile(player, "#!/bin/sh\nprintf '%s|' \"$@\" >\"$HOME/arguments\"\n"));
  std::filesystem::permissions(player, std::filesystem::perms::owner_all);
  dispatch(request);
  // The player may still be running when the call returns, so the test waits for its file.
  EXPECT_TRUE(QTest::qWaitFor([&] { return readTextFile(at("arguments")) == movie + "|2|"; }));
  // The player lies in the module's folder, not in the test's, and would stay there for later
  // tests.
  std::filesystem::remove(player);
}

}  // namespace
