#include "mainwindow/help/help_links.h"

#include <QUrl>

#include "platform/configuration.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/internet_server.h"
#include "settings/documents/xml_document.h"

namespace {

std::string ifWebAddress(const std::string& text) {
  return text.starts_with("https://") || text.starts_with("http://") ? text : std::string();
}

}  // namespace

HelpLinks::HelpLinks() : server_(configuredServer()) {
  documentFolder_ = loadList("Documentation", "Docs.xml");
  movieFolder_ = loadList("Movie", "Movies.xml");
}

/// Gives the folder that the files lie in.
std::string HelpLinks::loadList(std::string_view section, std::string_view listName) {
  const std::string folder = configurationValue(section, "path");
  XmlDocument list;
  if (list.loadFile(joinPath(folder, listName)) == XmlResult::notReadable)
    list.loadFile(joinPath(getModuleFolder(), listName));
  if (const XmlNode* links = list.root.name == "PdfQtPathList" ? list.root.findChild("DEFAULT") : nullptr) {
    for (const XmlNode& link : links->children) {
      const std::string fileName = link.value.value_or("");
      const XmlNode* web = link.findChild("Link");
      if (isPlainFileName(fileName))
        entries_[link.name] = {fileName, ifWebAddress(web ? web->value.value_or("") : "")};
    }
  }
  return folder.empty() ? getModuleFolder() : folder;
}

std::string HelpLinks::path(HelpKind kind, const std::string& key) const {
  if (!has(key)) return {};
  return joinPath(kind == HelpKind::document ? documentFolder_ : movieFolder_, entries_.at(key).fileName);
}

std::string HelpLinks::webLink(HelpKind kind, const std::string& key) const {
  if (server_.empty() || !has(key)) return {};
  const auto& [fileName, link] = entries_.at(key);
  if (!link.empty()) return link;
  return server_ + (kind == HelpKind::document ? "/showpdf/" : "/showmovie/") +
         QUrl::toPercentEncoding(QString::fromStdString(fileName)).toStdString();
}

std::string HelpLinks::installerLink(HelpKind kind) const {
  if (server_.empty()) return {};
  return server_ + (kind == HelpKind::document ? "/documentation" : "/mov") + "/de.html#installer";
}
