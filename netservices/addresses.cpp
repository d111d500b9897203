/*
 * Turns the values of one request into the form and the addresses that go to the server. A
 * `ServiceCaller` takes them over once, with its text fields as strings. The functions below add a
 * path and, where needed, a query made by `formOf`, and `addressOf` puts the server in front.
 * Nothing is sent or opened here.
 */
#include "netservices/addresses.h"

#include <initializer_list>
#include <utility>

#include "platform/record_text.h"

namespace {

/// A number that the list doesn't reach has no word.
std::string wordAt(int number, std::initializer_list<const char*> words) {
  // With two words, 0 and 1 find one, while -1 and 2 give an empty text, so the field is still
  // sent, without a value.
  return number >= 0 && number < std::ssize(words) ? words.begin()[number] : "";
}

std::string percentEncoded(const std::string& text) {
  // A value can't end its field early: "6.6 &2" becomes "6.6%20%262".
  return QByteArray::fromStdString(text).toPercentEncoding().toStdString();
}

std::string formOf(std::initializer_list<std::pair<const char*, std::string>> fields) {
  std::string form;
  // Only values are encoded, so a name has to be plain already. The inner parentheses make a
  // string first, as two character pointers can't be added.
  for (const auto& [name, value] : fields)
    form += (form.empty() ? "" : "&") + (name + ("=" + percentEncoded(value)));
  return form;
}

}  // namespace

ServiceCaller::ServiceCaller(const NetporterRequest& request, const std::string& itsServer)
    : server(itsServer),
      product(request.product),
      editionLevel(request.editionLevel),
      pluginKind(request.pluginKind),
      version(textFromField(request.version)),
      editionTag(textFromField(request.editionTag)) {}

QUrl ServiceCaller::addressOf(const std::string& path) const {
  return {QString::fromStdString(server + path)};
}

QByteArray updateQueryOf(const ServiceCaller& caller) {
  // Levels 1 and 2 share a word here, but have different ones in `checkOnlinePage`.
  return QByteArray::fromStdString(formOf({{"productid", std::to_string(caller.product)},
                                           {"installtype", wordAt(caller.pluginKind, {"pp", "tw"})},
                                           {"bltype", wordAt(caller.editionLevel, {"qv", "rk", "rk"})},
                                           {"cur_vers", caller.version},
                                           {"os", "linux"},
                                           {"lang", "de"}}));
}

QUrl checkOnlinePage(const ServiceCaller& caller, const std::string& keyword) {
  return caller.addressOf("/checkonline/de.html?" +
                          formOf({{"keyword", keyword},
                                  {"version", caller.version},
                                  {"pluginType", wordAt(caller.pluginKind, {"PP", "TW"})},
                                  {"versionLevel", wordAt(caller.editionLevel, {"Qv", "iRk", "bRk"})},
                                  {"project", std::to_string(caller.product)},
                                  {"os", "linux"}}));
}

QUrl featuresPage(const ServiceCaller& caller) {
  // A level outside the known range gets the general page too.
  const bool isHigherEdition = caller.editionLevel == 1 || caller.editionLevel == 2;
  return caller.addressOf(isHigherEdition ? "/show/brightlane-rk/de.html" : "/highlights/v6all/de.html");
}

QUrl documentationPage(const ServiceCaller& caller) {
  return caller.addressOf("/show/pdfs/de.html");
}

QUrl forumPage(const ServiceCaller& caller) {
  return caller.addressOf(caller.product == NetporterRequest::kstStudio ? "/forum/viewforum.php?f=22"
                                                                        : "/forum/");
}

std::string referenceFileNameOf(const std::string& referenceName) {
  // "R1" becomes "R1.txt", which a second call leaves as it is.
  return referenceName.find(".txt") == std::string::npos ? referenceName + ".txt" : referenceName;
}

QUrl referenceAddress(const ServiceCaller& caller, const std::string& fileName) {
  // A slash in the name becomes "%2F", so the name stays one part of the path.
  return caller.addressOf("/getit8/" + percentEncoded(fileName));
}
