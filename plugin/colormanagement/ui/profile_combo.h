#pragma once

#include <QComboBox>
#include <string>
#include <vector>

#include "platform/files/paths.h"
#include "widgets/edit.h"

enum class ProfileUse {
  input,    ///< RGB of scanners and cameras
  working,  ///< RGB of monitors and working spaces
  grey,
  printer,
  rgbPrinter,  ///< printers that take red, green and blue
  anyRgb,
  separation  ///< ".ast" files and CMYK profiles, which are known by their file names alone
};

/// Offers "none" and the installed profiles for one use. Its value is what the preferences store.
class ProfileCombo : public QComboBox {
 public:
  explicit ProfileCombo(ProfileUse use);

  /// The result is empty for none.
  std::string path() const { return currentData().toString().toStdString(); }
  /// A profile that the list doesn't have joins it, so that what is in force is always shown.
  void setPath(const std::string& path);

 private:
  void addSection(const std::vector<NamedPath>& profiles);

  ProfileUse use_;
};

Node profileCombo(int id, ProfileUse use);

/// The same, bound to a text field as by `Node::bound`.
template <class Value, class Field>
Node profileCombo(int id, ProfileUse use, Edit<Value>& edit, Field field) {
  Node node = profileCombo(id, use).with([&edit, field](QWidget& control) {
    edit.watch(control, [&control, field](const Value& value) {
      static_cast<ProfileCombo&>(control).setPath(binding::fieldOf(value, field));
    });
  });
  node.take = [&edit, field](const QWidget& control) {
    edit.change(
        [&](Value& value) { std::invoke(field, value) = static_cast<const ProfileCombo&>(control).path(); });
  };
  return node;
}
