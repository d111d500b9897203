#include "print/dialog/text/picture_texts.h"

#include <algorithm>

#include "print/text/text_settings.h"

namespace {

/// The scope is remembered as long as the program runs.
TextScope lastTextScope = TextScope::page;

/// The dialog for several pictures begins with the text of the first selected one.
const LayoutElement* subjectOfText(const LayoutPage& page, bool forSeveral) {
  if (!forSeveral) return page.singleSelected();
  const auto found = std::ranges::find_if(
      page.elements, [](const LayoutElement& each) { return each.isSelected && each.isPicture(); });
  return found == page.elements.end() ? nullptr : &*found;
}

/// The first caption of the current page, or else of any other.
PageText firstCaption(const Layout& layout) {
  std::vector<const LayoutPage*> pages{&layout.page()};
  for (const LayoutPage& page : layout.pages) pages.push_back(&page);
  for (const LayoutPage* page : pages) {
    for (const LayoutElement& element : page->elements)
      if (element.isPicture() && !element.caption.text.empty()) return element.caption;
  }
  return {};
}

TextSubject describeSubject(const LayoutElement& element, const CblPageCanvas& canvas) {
  const QRect place =
      canvas.pageTransform().mapRect(toQRectF(element.frame)).toRect() & canvas.viewport()->rect();
  return {true,
          element.isFreeText,
          element.path,
          {canvas.viewport()->mapToGlobal(place.topLeft()), place.size()}};
}

}  // namespace

/// Takes over those of the fields that differ before and after.
template <class Record, class... Fields>
static void takeChanges(Record& own, const Record& before, const Record& after, Fields... fields) {
  const auto take = [&](auto field) {
    if (before.*field != after.*field) own.*field = after.*field;
  };
  (take(fields), ...);
}

/// Each text keeps what the user hasn't changed for all.
static PageText withChanges(const PageText& own, const PageText& before, const PageText& after) {
  using T = PageText;
  using F = TextFont;
  PageText changed = plainSettingsOf(own);
  takeChanges(changed, before, after, &T::text, &T::placement, &T::alignment, &T::flipH, &T::flipV,
              &T::quarterTurns);
  takeChanges(changed.font, before.font, after.font, &F::name, &F::points, &F::bold, &F::italic,
              &F::underline, &F::strikeout, &F::color);
  return withPlainSettings(own, changed);
}

void applyTextPropertiesTo(Layout& layout, const PageText& before, const PageText& after, TextScope scope,
                           bool fillsEmptyOnes) {
  for (LayoutPage& page : layout.pages) {
    if (scope == TextScope::noPicture || (scope != TextScope::allPages && &page != &layout.page())) continue;
    for (LayoutElement& element : page.elements) {
      if (element.isPicture() && (element.isSelected || scope != TextScope::selected))
        element.caption = fillsEmptyOnes && element.caption.text.empty()
                              ? withPlainSettings(element.caption, after)
                              : withChanges(element.caption, before, after);
    }
  }
}

void editImageText(LayoutEditor& editor, CblPageCanvas& canvas, TaggedRecordFile& appStore, bool forSeveral) {
  const LayoutElement* element = subjectOfText(editor.page(), forSeveral);
  const ElementId id = element ? element->id : 0;
  PageText caption = element ? element->caption : PageText();
  if (forSeveral && caption.text.empty()) caption = firstCaption(editor.layout());
  ImageTextSettings first{plainSettingsOf(caption)};
  if (first.text.text.empty()) first.text.font = editor.settings().textFont;
  if (forSeveral) first.scope = lastTextScope;
  const auto apply = [&](Layout& layout, const ImageTextSettings& settings) {
    if (settings == first) return;
    if (settings.scope) {
      // Another font brings no text to pictures that have none, on whatever pages it is meant for.
      const bool isGiven = settings.text.text != first.text.text || settings.text == first.text;
      return applyTextPropertiesTo(layout, first.text, settings.text, *settings.scope, isGiven);
    }
    LayoutElement* target = layout.page().findById(id);
    if (target) target->caption = withPlainSettings(target->caption, settings.text);
    if (target && target->isFreeText && !target->isCell && target->caption.text.empty())
      deleteElement(layout.page(), id);
  };

  editor.beginRun();
  const auto chosen = runTextPropertiesDialog(
      canvas.window(), appStore, first, element ? describeSubject(*element, canvas) : TextSubject(),
      [&](const ImageTextSettings& shown) {
        editor.changeRun([&](Layout& layout) { apply(layout, shown); });
      });
  if (!chosen) return editor.cancelRun();
  editor.endRun();
  lastTextScope = chosen->scope.value_or(lastTextScope);
  if (chosen->scope == TextScope::noPicture)
    editor.changeSettings([&](PrintDialogSettings& settings) { settings.textFont = chosen->text.font; });
}
