#pragma once

#include <QPointer>
#include <QWidget>
#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "widgets/item_values.h"
#include "widgets/node.h"

/// A value that controls are bound to (`Node::bound`). It must exist before they are made:
///
///     Edit<Sharpening> edit(values);                  // changes `values` in place
///     Edit<FrameSettings> edit([&]() -> auto& { return bench.frame(); },
///                              [&](auto& frame) { bench.changeFrame(frame, Refresh::live); });
///
/// A control writes its field after the dialog's `onChangeStart` and before its `onCommand`.
template <class Value>
class Edit {
 public:
  using Read = std::function<const Value&()>;
  using Write = std::function<void(const Value&)>;

  /// `read` must return a reference to something that stays.
  template <class Reader>
  requires std::is_reference_v<std::invoke_result_t<Reader>> Edit(Reader read, Write write)
      : read_(std::move(read)), write_(std::move(write)) {}
  explicit Edit(Value& value)
      : Edit([&value]() -> Value& { return value; }, [&value](const Value& changed) { value = changed; }) {}
  Edit(const Edit&) = delete;
  Edit& operator=(const Edit&) = delete;

  const Value& value() const { return read_(); }
  const Value* operator->() const { return &value(); }

  void set(const Value& changed) {
    write_(changed);
    showAll();
  }
  /// `alter` gets a copy to change.
  template <class Alter>
  void change(Alter alter) {
    Value changed = value();
    alter(changed);
    set(changed);
  }

  /// Call it when somebody else has changed the value, or a bound combo box has got other entries.
  void showAll() {
    std::erase_if(views_, [](const View& view) { return !view.control; });
    for (const View& view : std::vector(views_)) {
      if (view.control) view.show(value());
    }
  }

  /// Calls `show` now and with every `showAll`, as long as `control` lives: for graphs and the like.
  void watch(QWidget& control, std::function<void(const Value&)> show) {
    show(value());
    views_.push_back({&control, std::move(show)});
  }

 private:
  struct View {
    QPointer<QWidget> control;
    std::function<void(const Value&)> show;
  };

  Read read_;
  Write write_;
  std::vector<View> views_;
};

namespace binding {

template <class Field>
void show(QWidget& control, const Field& field) {
  if constexpr (std::is_convertible_v<Field, std::string>) {
    setItemText(control, field);
  } else {
    setItemNumber(control, static_cast<double>(field));
  }
}

template <class Field>
Field read(const QWidget& control) {
  if constexpr (std::is_convertible_v<Field, std::string>) {
    return getItemText(control);
  } else if constexpr (std::is_floating_point_v<Field>) {
    return static_cast<Field>(getItemNumber(control));
  } else {
    return static_cast<Field>(std::llround(getItemNumber(control)));
  }
}

/// One function names a field for reading and for writing; here it only reads.
template <class Value, class Field>
auto fieldOf(const Value& value, const Field& field) {
  return std::invoke(field, const_cast<Value&>(value));
}

}  // namespace binding

template <class Value, class Get>
Node Node::showing(Edit<Value>& edit, Get get) const {
  return with([&edit, get](QWidget& control) {
    edit.watch(control,
               [&control, get](const Value& value) { binding::show(control, std::invoke(get, value)); });
  });
}

template <class Value, class Get, class Set>
Node Node::bound(Edit<Value>& edit, Get get, Set set) const {
  using Shown = std::decay_t<std::invoke_result_t<Get, const Value&>>;
  Node node = showing(edit, get);
  node.take = [&edit, set](const QWidget& control) {
    edit.change([&](Value& value) { set(value, binding::read<Shown>(control)); });
  };
  return node;
}

template <class Value, class Field>
Node Node::bound(Edit<Value>& edit, Field field) const {
  return bound(
      edit, [field](const Value& value) { return binding::fieldOf(value, field); },
      [field](Value& value, auto shown) { std::invoke(field, value) = std::move(shown); });
}

template <class Value, class Field, class Choice>
Node Node::chooses(Edit<Value>& edit, Field field, Choice choice) const {
  auto own = static_cast<std::decay_t<std::invoke_result_t<Field, Value&>>>(choice);
  return bound(
      edit, [=](const Value& value) { return binding::fieldOf(value, field) == own; },
      [=](Value& value, bool) { std::invoke(field, value) = own; });
}

template <class Value, class Field, class Choice>
Node Node::chooses(Edit<Value>& edit, Field field, std::initializer_list<Choice> choices) const {
  using Stored = std::decay_t<std::invoke_result_t<Field, Value&>>;
  std::vector<Stored> entries;
  for (const Choice& choice : choices) entries.push_back(static_cast<Stored>(choice));
  return bound(
      edit,
      [=](const Value& value) {
        auto found = std::ranges::find(entries, binding::fieldOf(value, field));
        return found == entries.end() ? -1 : static_cast<int>(found - entries.begin());
      },
      [=](Value& value, int entry) {
        if (entry >= 0 && entry < std::ssize(entries)) std::invoke(field, value) = entries[entry];
      });
}

template <class Value, class Test>
Node Node::enabledWhen(Edit<Value>& edit, Test test) const {
  return with([&edit, test](QWidget& control) {
    edit.watch(control,
               [&control, test](const Value& value) { control.setEnabled(std::invoke(test, value)); });
  });
}

template <class Value, class Test>
Node Node::shownWhen(Edit<Value>& edit, Test test) const {
  return with([&edit, test, setShown = isArrangement() ? setItemRowShown : setItemShown](QWidget& control) {
    edit.watch(control, [=, &control](const Value& value) { setShown(control, std::invoke(test, value)); });
  });
}
