/*
 * Makes the test's folder the home, with a desktop folder in it, and catches opened addresses in
 * `browser`. Configuration and downloads thus stay within the test's folder.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <map>
#include <string>

#include "interfaces/netporter_request.h"
#include "netservices/testing/test_browser.h"
#include "netservices/testing/test_server.h"
#include "platform/files/test_files.h"

/// The base of tests that need a user with a desktop.
class ServicesTest : public FolderTest {
 protected:
  using Files = std::map<std::string, std::string>;

  ServicesTest() {
    setenv("HOME", folder_.path().c_str(), 1);
    EXPECT_TRUE(createFolderTree(at("Desktop")));
  }

  static NetporterRequest requestFor(NetporterCommand command) {
    // The space and the ampersand in the version show whether addresses are encoded.
    return {.command = command, .editionTag = "KSTStudio", .version = "6.6 &2"};
  }
  // It gives names with contents, so a comparison also finds a file left over.
  Files desktop() const {
    Files files;
    for (const auto& file : std::filesystem::directory_iterator(at("Desktop")))
      files[file.path().filename()] = *readTextFile(file.path());
    return files;
  }

  TestBrowser browser;
};
