#pragma once

#include <QRect>
#include <functional>
#include <optional>
#include <string>

#include "print/page/page.h"
#include "settings/stores/record_store.h"

class QWidget;

/// The pictures that get a text, in the order of the dialog's list.
enum class TextScope { noPicture, selected, page, allPages };

struct ImageTextSettings {
  PageText text;  ///< It is plain text in one font.
  /// A text for several pictures has a scope, and placeholders in place of one picture's data.
  std::optional<TextScope> scope = {};

  bool operator==(const ImageTextSettings&) const = default;
};

/// The element that the dialog was opened for.
struct TextSubject {
  bool exists = false, isFreeText = false;
  std::string path = {};
  QRect onScreen = {};
};

/// `show` gets the settings after every change. The result is nothing after a cancel.
std::optional<ImageTextSettings> runTextPropertiesDialog(QWidget* owner, TaggedRecordFile& appStore,
                                                         const ImageTextSettings& settings,
                                                         const TextSubject& subject,
                                                         std::function<void(const ImageTextSettings&)> show);

/// "Arial; 8; Fett; RGB(255/0/0)"
std::string describeTextFont(const TextFont& font);
