#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "settings/documents/xml_document.h"

/// Carries values between a record and an element, in one direction or the other, so that each kind of record
/// lists its fields once:
///
///   void listFields(XmlFields fields, Person& person) {
///     fields.value("Name", person.name);
///     fields.group("Address", [&](XmlFields address) { address.value("Town", person.town); });
///   }
///
/// What is missing in the element keeps its value in the record.
class XmlFields {
 public:
  static XmlFields writingTo(XmlNode& element) { return {&element, nullptr}; }
  static XmlFields readingFrom(const XmlNode& element) { return {nullptr, &element}; }

  bool isReading() const { return source_ != nullptr; }

  /// The value of a child element.
  template <class Value>
  void value(std::string_view name, Value& value) {
    group(name, [&](XmlFields child) { child.ownValue(value); });
  }

  /// The same for a value that isn't written when it is 0 or empty.
  template <class Value>
  void valueUnlessEmpty(std::string_view name, Value& value) {
    if (isReading() || value != Value()) this->value(name, value);
  }

  /// A child element; `listFields` gets its fields.
  template <class ListFields>
  void group(std::string_view name, const ListFields& listFields) {
    if (!isReading()) {
      listFields(writingTo(target_->addChild(name)));
    } else if (const XmlNode* child = source_->findChild(name)) {
      listFields(readingFrom(*child));
    }
  }

  /// One child element for each item of a vector or an array. Items beyond the end of an array are not read.
  template <class Items, class ListFields>
  void list(std::string_view name, Items& items, const ListFields& listFields) {
    if (!isReading()) {
      for (auto& item : items) listFields(writingTo(target_->addChild(name)), item);
      return;
    }
    std::size_t count = 0;
    for (const XmlNode& child : source_->children) {
      if (child.name != name) continue;
      if constexpr (requires { items.emplace_back(); }) {
        if (count == items.size()) items.emplace_back();
      }
      if (count == items.size()) break;
      listFields(readingFrom(child), items[count++]);
    }
  }

  template <class Values>
  void values(std::string_view name, Values& values) {
    list(name, values, [](XmlFields element, auto& value) { element.ownValue(value); });
  }

  /// Whatever the element has beyond `known`, which has all fields that there are. What repeats there is a
  /// list, and its items have such children of their own.
  void unknown(const XmlNode& known, std::vector<XmlNode>& nodes) {
    if (isReading())
      nodes = childrenBeyond(*source_, known);
    else
      addMissing(*target_, nodes);
  }

  /// The value of the element itself.
  template <class Value>
  void ownValue(Value& value) {
    if (!isReading()) {
      target_->value = textOf(value);
    } else if constexpr (std::same_as<Value, std::string>) {
      value = source_->value.value_or("");
    } else if (source_->value && !source_->value->empty()) {
      value = fromNumber<Value>(source_->number());
    }
  }

 private:
  XmlFields(XmlNode* target, const XmlNode* source) : target_(target), source_(source) {}

  static std::vector<XmlNode> childrenBeyond(const XmlNode& element, const XmlNode& known) {
    std::vector<XmlNode> beyond;
    for (const XmlNode& child : element.children) {
      const auto count = std::ranges::count(known.children, child.name, &XmlNode::name);
      if (count == 0) beyond.push_back(child);
      if (count != 1) continue;
      XmlNode group{child.name, {}, childrenBeyond(child, *known.findChild(child.name))};
      if (!group.children.empty()) beyond.push_back(std::move(group));
    }
    return beyond;
  }

  /// Without ever making an element too large to be read again.
  static void addMissing(XmlNode& element, const std::vector<XmlNode>& nodes) {
    const auto ownCount = element.children.size();
    for (const XmlNode& node : nodes) {
      const std::span own(element.children.data(), ownCount);
      const auto same = std::ranges::find(own, node.name, &XmlNode::name);
      if (same != own.end())
        addMissing(*same, node.children);
      else if (element.children.size() < mostXmlChildren)
        element.children.push_back(node);
    }
  }

  template <class Value>
  static std::string textOf(const Value& value) {
    if constexpr (std::same_as<Value, std::string>) {
      return value;
    } else if constexpr (std::same_as<Value, float>) {
      return xmlNumberText(value);
    } else if constexpr (std::same_as<Value, bool> || std::same_as<Value, std::uint8_t>) {
      return value == 1 ? "TRUE" : value == 0 ? "FALSE" : xmlNumberText(static_cast<double>(value));
    } else {
      return xmlNumberText(static_cast<double>(value));
    }
  }

  template <class Value>
  static Value fromNumber(double number) {
    if constexpr (std::same_as<Value, bool>) {
      return number != 0;
    } else if constexpr (std::floating_point<Value>) {
      constexpr double largest = std::numeric_limits<Value>::max();
      return static_cast<Value>(std::clamp(number, -largest, largest));
    } else {
      constexpr double largest = 9e18;
      return static_cast<Value>(static_cast<std::int64_t>(std::clamp(number, -largest, largest)));
    }
  }

  XmlNode* target_;
  const XmlNode* source_;
};
