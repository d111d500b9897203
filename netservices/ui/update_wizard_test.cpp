/*
 * Plays the update wizard against a test server and checks the page it reaches, its texts, the
 * requests sent and the files on the desktop. The fixture's `open` makes a new server, caller and
 * wizard for each case, and `goOn` clicks the next button and waits for the transfer to end. One
 * click asks for the offer and a second one downloads it. The tests cover the answers to the
 * query, a complete download, bad servers, and a full disk or a cancel.
 */
#include "netservices/ui/update_wizard.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <QTest>

#include "netservices/testing/test_services.h"
#include "netservices/ui/transfer_meter.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using Page = CblUpdateWizard::Page;

// The default size of 6 fits the body "abcdef" that the failure cases send, so a shorter body
// counts as the wrong size.
std::string offerOf(const std::string& path, const std::string& size = "6") {
  return "<UPDATE>T</UPDATE><VERS><b>7</b></VERS><USER>me</USER><PASS>secret</PASS><URL>" + path +
         "</URL><SIZE>" + size + "</SIZE>";
}

// The members are destroyed from last to first, so the wizard goes before the caller it refers to
// and before the server.
class UpdateWizard : public ServicesTest {
 protected:
  void open(const TestReply& answer, const TestServer::Answerer& file = {},
            TestCertificate certificate = TestCertificate::good) {
    // The old wizard keeps a reference to the old caller, so it has to go before `caller` is
    // replaced.
    wizard.reset();
    // The query is a POST and the download is not, which is how one server can answer both.
    server.emplace(
        [=](const std::string& request) { return request.starts_with("POST") ? answer : file(request); },
        certificate);
    caller.emplace(requestFor(NetporterCommand::update), server->address());
    wizard.emplace(nullptr, *caller).show();
  }
  // Waits up to 20 seconds until neither transfer page is shown. After a timeout the expectation
  // fails, and the page at that time is still returned.
  Page goOn(Qt::KeyboardModifiers held = {}) {
    QTest::mouseClick(wizard->findItem(CblUpdateWizard::next), Qt::LeftButton, held);
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return wizard->page() != Page::checking && wizard->page() != Page::downloading; }, 20'000));
    return wizard->page();
  }
  std::string secondLine() const { return getDlgItemText(*wizard, CblUpdateWizard::detail); }
  // The offers carry the password "secret", so its text in any file below the test's folder would
  // show that it was written to disk.
  void expectNoPasswordAtHome() const {
    for (const auto& file : std::filesystem::recursive_directory_iterator(at("")))
      EXPECT_THAT(readTextFile(file.path()).value_or(""), testing::Not(HasSubstr("secret"))) << file.path();
  }

  std::optional<TestServer> server;
  std::optional<ServiceCaller> caller;
  std::optional<CblUpdateWizard> wizard;
};

TEST_F(UpdateWizard, EachAnswerReachesItsPage) {
  const std::string noUpdate = "<UPDATE>F</UPDATE><URL>/a.deb</URL>";
  struct Case {
    std::string answer;
    Page page;
    Qt::KeyboardModifiers held = {};
  };
  // The first two cases differ in the held Control key alone, which turns a refusal into an offer.
  // The addresses that must fail are a relative one, an encoded slash after two dots, a name with
  // a leading dot, and two ways to name another host.
  for (const Case& test : {Case{noUpdate, Page::offer, Qt::ControlModifier},
                           {noUpdate, Page::upToDate},
                           {offerOf("/a.deb"), Page::offer},
                           {"", Page::error},
                           {"<html>Welcome to the hotel</html>", Page::error},
                           {"</UPDATE><UPDATE>T<URL>/a</URL>", Page::error},
                           {"<UPDATE>T</UPDATE><URL>/a", Page::error},
                           {offerOf("../x"), Page::error},
                           {offerOf("/..%2Fx"), Page::error},
                           {offerOf("/home/.profile"), Page::error},
                           {offerOf("//other.invalid/x"), Page::error},
                           {offerOf("@other.invalid/x"), Page::error},
                           {offerOf("/x", "-1"), Page::error},
                           {offerOf("/a.deb") + "<ERROR><b>Nein</b></ERROR>", Page::error}}) {
    open(TestReply::of(test.answer));
    EXPECT_EQ(goOn(test.held), test.page) << test.answer;
  }
  // From here on the checks look at the last case, whose wizard and server are still open. The
  // markup in the error must appear as plain characters.
  EXPECT_EQ(secondLine(), "<b>Nein</b>");
  EXPECT_EQ(getDlgItemText(*wizard, cancelCommand), "Fertig");
  // Exactly one request may have come, as the answer was no offer. The form is percent-encoded: a
  // version of "6.6 &2" is sent as "6.6%20%262", so its ampersand doesn't begin a new field.
  EXPECT_THAT(server->requests(),
              testing::ElementsAre(testing::AllOf(
                  testing::StartsWith("POST /updatecheck.php "), HasSubstr("accept: text/*\r\n"),
                  testing::EndsWith(
                      "\nproductid=74&installtype=pp&bltype=qv&cur_vers=6.6%20%262&os=linux&lang=de"))));
}

TEST_F(UpdateWizard, ADownloadBehindAPasswordIsSavedAndSparesAFileOfItsName) {
  std::string update;
  // Three MiB in a pattern that repeats every 251 bytes. As 251 is odd and prime, a lost or
  // swapped block of a power-of-two size changes the content.
  for (int count = 0; count < 3 << 20; ++count) update += char(count % 251);
  put("Desktop/new one.run", "mine");
  open(TestReply::of(offerOf("/files/new%20one.run?key=1", std::to_string(update.size()))),
       [&](const std::string& request) {
         // The file is given just to a request with the expected credentials. Any other gets a 401
         // with a challenge, which the transfer has to answer.
         return request.find("Basic bWU6c2VjcmV0") != std::string::npos
                    ? TestReply::of(update)
                    : TestReply::of("Who?", 401, "WWW-Authenticate: Basic realm=\"updates\"\r\n");
       });
  // Opening the wizard must not contact the server before the first click.
  EXPECT_EQ(server->connections, 0);
  ASSERT_EQ(goOn(), Page::offer);
  EXPECT_EQ(getDlgItemText(*wizard, CblUpdateWizard::fileSize), "3072 KB");
  ASSERT_EQ(goOn(), Page::saved) << secondLine();
  // The user's file is untouched and the new one gets "_1" before its extension. The saved name
  // has a real blank for "%20" and nothing of the query after the question mark.
  EXPECT_TRUE(desktop() == (Files{{"new one.run", "mine"}, {"new one_1.run", update}}));
  EXPECT_EQ(secondLine(), at("Desktop/new one_1.run"));
  // The saved file must not be executable.
  EXPECT_NE(access(secondLine().c_str(), X_OK), 0);
  EXPECT_THAT(browser.opened, testing::IsEmpty());
  expectNoPasswordAtHome();
}

TEST_F(UpdateWizard, ABadServerGivesItsMessageAndLeavesNothing) {
  for (const auto certificate :
       {TestCertificate::unknown, TestCertificate::expired, TestCertificate::wrongHost}) {
    open(TestReply::of(offerOf("/a")), {}, certificate);
    EXPECT_EQ(goOn(), Page::error);
    EXPECT_THAT(secondLine(), HasSubstr("Zertifikat"));
    // The connection has to fail before the request is sent, so a server with a bad certificate
    // learns nothing from the query.
    EXPECT_THAT(server->requests(), testing::IsEmpty());
  }
  const std::string needsPassword = "WWW-Authenticate: Basic realm=\"x\"\r\n";
  // Replies that never end, in the body, within a header line, after a 401 and after a redirect.
  // In each case a limit has to stop the transfer.
  for (const std::string& start :
       {TestReply::head(200), "HTTP/1.1 200 OK\r\nX: "s, TestReply::head(401, needsPassword),
        TestReply::head(302, "Location: /\r\n")}) {
    open({start, TestReply::endless});
    EXPECT_EQ(goOn(), Page::error);
    EXPECT_THAT(secondLine(), HasSubstr("mehr")) << start;
  }
  // The offer and the length header agree on 5,000,000,000 bytes, so it is the wizard's own limit
  // of 4 GiB that must refuse the file.
  open(TestReply::of(offerOf("/a", "5000000000")), [](const std::string&) {
    return TestReply{TestReply::head(200, TestReply::lengthHeader(5'000'000'000)), 1};
  });
  goOn();
  EXPECT_EQ(goOn(), Page::error);
  EXPECT_THAT(secondLine(), HasSubstr("mehr"));

  // A second server as the target of redirects. Its count of connections, checked at the end,
  // shows that none was followed.
  const TestServer second([](const std::string&) { return TestReply::of("abcdef"); });
  const auto redirect = [](const std::string& target) {
    return TestReply::of("", 302, "Location: " + target + "\r\n");
  };
  const std::pair<TestReply, std::string> failures[] = {
      {redirect(second.address() + "/a"), "andere Adresse"},
      {redirect("http" + second.address().substr(5) + "/a"), "andere Adresse"},
      {redirect("/a"), "302"},
      {TestReply::of("abcdef", 401, needsPassword), "401"},
      {TestReply::of("abcdef", 404), "404"},
      {TestReply::of("abcdef", 500), "500"},
      {TestReply::of("abcdef", 206), "206"},
      {TestReply::of("abc"), "Größe"},
      {{TestReply::head(200) + "abc"}, "Größe"},
      {{TestReply::head(200, TestReply::lengthHeader(6)) + "abc"}, "abgebrochen"},
      {{TestReply::head(200, "Transfer-Encoding: chunked\r\n") + "6\r\nabcdef\r\n"}, "abgebrochen"},
      {{TestReply::head(200), TestReply::endless}, "mehr"}};
  // Has the name of the offered file, and must survive every failure unchanged.
  put("Desktop/a", "mine");
  for (const auto& [reply, reason] : failures) {
    open(TestReply::of(offerOf("/a")), [file = reply](const std::string&) { return file; });
    ASSERT_EQ(goOn(), Page::offer);
    EXPECT_EQ(goOn(), Page::error) << reply.bytes;
    EXPECT_THAT(secondLine(), HasSubstr(reason)) << reply.bytes;
    EXPECT_EQ(desktop(), (Files{{"a", "mine"}}));
  }
  EXPECT_EQ(second.connections, 0);
  expectNoPasswordAtHome();
}

TEST_F(UpdateWizard, AFullDiskOrACancelLeavesNothing) {
  // Announces 200,000 bytes and delivers 100,000, so the download stands at 50 % and doesn't
  // finish by itself.
  const auto halfOfIt = [](const std::string&) {
    return TestReply{TestReply::head(200, TestReply::lengthHeader(200'000)), 100'000, true};
  };
  open(TestReply::of(offerOf("/a", "")), halfOfIt);
  goOn();
  {
    const FullDisk disk(1000);
    EXPECT_EQ(goOn(), Page::error);
  }

  open(TestReply::of(offerOf("/a", "")), halfOfIt);
  goOn();
  // A plain click, because `goOn` would wait for the end of a download that stays halfway.
  click(*wizard, CblUpdateWizard::next);
  const auto& meter = *item<TransferMeter>(*wizard, CblUpdateWizard::meter);
  EXPECT_TRUE(QTest::qWaitFor([&] { return getDlgItemText(meter, TransferMeter::percent) == "50 %"; }));
  // The order matters: refusing leaves the download running for the second round, in which "OK"
  // ends it on the error page.
  for (const auto& [answer, page] : {std::pair("Abbrechen", Page::downloading), {"OK", Page::error}}) {
    // Has to be set up before the click, which doesn't return until the question is answered.
    whenDialogOpens([chosen = answer](CblDialog& question) { clickText(question, chosen); });
    click(*wizard, cancelCommand);
    EXPECT_EQ(wizard->page(), page);
  }
  EXPECT_THAT(desktop(), testing::IsEmpty());
}

}  // namespace
