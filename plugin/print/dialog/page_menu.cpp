#include "print/dialog/page_menu.h"

#include <algorithm>
#include <cmath>

#include "print/dialog/text/picture_texts.h"
#include "print/layout/arrangement.h"
#include "widgets/input/held_keys.h"
#include "widgets/windows/popup.h"

std::vector<PageMenuEntry> pageMenuEntries(LayoutEditor& editor, LayoutCommands& commands,
                                           CblPageCanvas& canvas, TaggedRecordFile& appStore) {
  const auto ofLayout = [&editor](LayoutEditor::Change change) {
    return [&editor, change] { editor.change(change); };
  };
  const auto ofPage = [&](std::function<void(LayoutPage&)> change) {
    return ofLayout([change](Layout& layout) { change(layout.page()); });
  };
  const auto ofAllPages = [&](std::function<void(LayoutPage&)> change) {
    return ofLayout([change](Layout& layout) { std::ranges::for_each(layout.pages, change); });
  };
  const auto turn = [&](int turns) {
    return ofPage([turns, &editor](LayoutPage& page) {
      turnSelected(page, turns, editor.settings().cropToFit, isAltHeld());
    });
  };
  const auto toggle = [&](bool Layout::*flag, Text hide, Text show) {
    return PageMenuEntry{editor.layout().*flag ? hide : show, true, ofLayout([flag](Layout& layout) {
                           layout.*flag = !(layout.*flag);
                           deselectHidden(layout);
                         })};
  };
  const auto hasElements = [](const LayoutPage& page) { return !page.elements.empty(); };
  const auto hasGuides = [](const LayoutPage& page) { return !page.guides.empty(); };
  const auto dropElements = [](LayoutPage& page) { page.elements.clear(); };
  const auto dropGuides = [](LayoutPage& page) { page.guides.clear(); };

  const Layout& now = editor.layout();
  const bool hasSelection = !now.page().selectedIds().empty();
  const LayoutElement* single = now.page().singleSelected();
  const Paper paper = editor.paper();
  return {{Text::selectAllOnPage, hasElements(now.page()), ofLayout(selectAllOnPage)},
          {},
          {Text::deleteAllOnPage, hasElements(now.page()), ofPage(dropElements)},
          {Text::deleteSelectedOnPage, hasSelection, ofPage(deleteSelectedOnPage)},
          {Text::deleteAllOnAllPages, std::ranges::any_of(now.pages, hasElements), ofAllPages(dropElements)},
          {},
          {Text::insertPage, true, [&commands] { commands.insertPage(false); }},
          {Text::deletePage, now.pageCount() > 1, [&commands] { commands.deletePage(); }},
          {Text::deleteAllPages, now.pageCount() > 1 || hasElements(now.page()),
           [&commands] { commands.deleteAllPages(); }},
          {},
          {Text::turnClockwiseOnPage, hasSelection, turn(1)},
          {Text::turnCounterclockwiseOnPage, hasSelection, turn(-1)},
          {Text::mirrorHorizontallyOnPage, hasSelection,
           ofPage([](LayoutPage& page) { mirrorSelected(page, true); })},
          {Text::mirrorVerticallyOnPage, hasSelection,
           ofPage([](LayoutPage& page) { mirrorSelected(page, false); })},
          {Text::centerOnPage, single != nullptr,
           ofPage([paper](LayoutPage& page) { centerSelected(page, paper); })},
          {Text::fitToPage, single != nullptr,
           ofPage([paper](LayoutPage& page) { fitSelectedToPage(page, paper); })},
          {single && single->cropMode ? Text::cropModeOff : Text::cropModeOn, single && single->isPicture(),
           ofPage(toggleCropMode)},
          {},
          {Text::textForSelectedPicture, single && !single->isPictureCell(),
           [&] { editImageText(editor, canvas, appStore, false); }},
          {Text::textForSeveralPictures, true, [&] { editImageText(editor, canvas, appStore, true); }},
          {},
          toggle(&Layout::showsTextBoxes, Text::hideTextBoxes, Text::showTextBoxes),
          toggle(&Layout::showsTemplates, Text::hideTemplates, Text::showTemplates),
          {now.grid.isShown ? Text::hideGrid : Text::showGrid, true,
           ofLayout([](Layout& layout) { layout.grid.isShown = !layout.grid.isShown; })},
          toggle(&Layout::showsGuides, Text::hideGuides, Text::showGuides),
          {Text::deleteGuidesOnPage, hasGuides(now.page()), ofPage(dropGuides)},
          {Text::deleteGuidesOnAllPages, std::ranges::any_of(now.pages, hasGuides), ofAllPages(dropGuides)},
          {canvas.snaps() ? Text::snapToGridOff : Text::snapToGridOn, true,
           [&canvas] { canvas.setSnaps(!canvas.snaps()); }}};
}

void showPageMenu(QWidget& owner, QPoint place, const std::vector<PageMenuEntry>& entries) {
  MenuEntries menu;
  for (const PageMenuEntry& entry : entries) {
    const int id = int(menu.size()) + 1;
    menu.push_back(entry.run ? MenuEntry{id, stringText(entry.text), false, entry.isEnabled} : MenuEntry());
  }
  if (const int chosen = choosePopupEntry(owner, place, menu)) entries[std::size_t(chosen - 1)].run();
}

void showZoomMenu(QWidget& button, CblPageCanvas& canvas) {
  // The id of a step is its number of per cent.
  constexpr int wholePage = 1, largestStep = 200;
  const auto percentOf = [](double factor) { return int(std::lround(factor * 100)); };
  const int current = canvas.isZoomed() ? percentOf(canvas.getZoomFactor()) : wholePage;
  MenuEntries menu{{wholePage, stringText(Text::wholePage), current == wholePage}};
  for (const int step : {8, 12, 25, 50, 75, 100, 125, 150, largestStep}) {
    if (step <= percentOf(canvas.wholePageZoom()) && step != current && step != largestStep) continue;
    menu.push_back({step, std::to_string(step) + '%', step == current});
  }
  const int chosen = choosePopupEntry(button, menu);
  if (chosen != 0) canvas.setZoom(chosen == wholePage ? std::nullopt : std::optional(chosen / 100.0));
}
