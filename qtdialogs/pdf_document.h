#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "platform/files/new_file.h"

/// The numbered objects of a PDF file, written one after the other. Failures throw `std::system_error`.
class PdfDocument {
 public:
  PdfDocument(const std::string& path, bool mayReplace);

  /// The number of an object that is written later.
  int reserveObject();
  void writeObject(int number, const std::string& contents);
  int addObject(const std::string& contents);

  using Put = std::function<void(std::span<const std::byte> bytes)>;
  /// A stream with these entries in its dictionary; what `fill` puts is compressed without loss.
  int addStream(const std::string& entries, const std::function<void(const Put& put)>& fill);
  int addStream(const std::string& entries, std::span<const std::byte> bytes);

  /// Puts the file in its place.
  void finish(int catalog);

  /// "12 0 R"
  static std::string reference(int number) { return std::to_string(number) + " 0 R"; }

 private:
  void beginObject(int number);
  void check() const;

  NewFile file_;
  std::vector<std::int64_t> positions_;  ///< of the objects from 1 on
};
