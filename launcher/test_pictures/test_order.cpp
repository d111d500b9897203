#include "launcher/test_pictures/test_order.h"

#include <sstream>

#include "widgets/dialog.h"
#include "widgets/dialog_items.h"

int TestOrder::depth() const {
  if (mode == ImageMode::bitmap) return 1;
  return mode >= ImageMode::grey16 ? 16 : 8;
}

int TestOrder::planes() const {
  if (mode == ImageMode::cmyk || mode == ImageMode::cmyk64) return 4;
  const bool isGrey = mode == ImageMode::bitmap || mode == ImageMode::grey || mode == ImageMode::grey16;
  return isGrey ? 1 : 3;
}

TestOrder readTestOrder(std::string_view text) {
  TestOrder order;
  std::istringstream words((std::string(text)));
  std::string name;
  int value = 0;
  while (std::getline(words >> std::ws, name, '=') && words >> value) {
    if (name == "mode") order.mode = ImageMode(value);
    if (name == "width") order.width = value;
    if (name == "height") order.height = value;
    if (name == "shape") order.shape = BlockShape(value);
    if (name == "pictures") order.pictures = value;
    if (name == "fail") order.failingSelector = value;
    if (name == "with") order.failure = value;
    if (name == "lose") order.lostBlocks = value;
  }
  return order;
}

namespace {

constexpr int modeItem = 100, widthItem = 101, heightItem = 102, shapeItem = 103, picturesItem = 104,
              failureItem = 105;

struct Mode {
  const char* name;
  ImageMode mode;
};
constexpr Mode modes[] = {
    {"RGB, 3 x 8 bits", ImageMode::rgb},    {"RGB, 3 x 16 bits", ImageMode::rgb48},
    {"Lab, 3 x 8 bits", ImageMode::lab},    {"Lab, 3 x 16 bits", ImageMode::lab48},
    {"CMYK, 4 x 8 bits", ImageMode::cmyk},  {"CMYK, 4 x 16 bits", ImageMode::cmyk64},
    {"Grey, 8 bits", ImageMode::grey},      {"Grey, 16 bits", ImageMode::grey16},
    {"Black and white", ImageMode::bitmap},
};

struct Failure {
  const char* name;
  int selector, result;
};
constexpr Failure failures[] = {
    {"nothing", -1, 0},
    {"the start (no scanner)", int(AcquireSelector::start), acquireNoSource},
    {"the delivery (no memory)", int(AcquireSelector::proceed), acquireNoMemory},
    {"the delivery (stopped by the user)", int(AcquireSelector::proceed), acquireStopped},
};

template <class Choice, std::size_t count>
std::vector<std::string> namesOf(const Choice (&choices)[count]) {
  std::vector<std::string> names;
  for (const Choice& choice : choices) names.emplace_back(choice.name);
  return names;
}

Node orderDialog() {
  return column({
      row({label("Colours:"), combo(modeItem, namesOf(modes))}),
      row({label("Size:"), number(widthItem, 1, 30000), label("x"), number(heightItem, 1, 30000),
           label("pixels")}),
      row({label("Delivered in:"),
           combo(shapeItem, {"rows", "rows from the bottom", "columns", "columns from the right", "tiles",
                             "single planes", "rows of whole pixels"})}),
      row({label("Pictures:"), number(picturesItem, 1, 99)}),
      row({label("What fails:"), combo(failureItem, namesOf(failures))}),
      row({space(), button(2, "Cancel"), defaultButton(1, "Deliver")}),
  });
}

}  // namespace

std::optional<TestOrder> askForTestOrder(QWidget* owner) {
  CblDialog dialog(owner, "Test Pictures", orderDialog());
  setDlgItemInt(dialog, widthItem, 1500);
  setDlgItemInt(dialog, heightItem, 1000);
  setDlgItemInt(dialog, picturesItem, 1);
  if (dialog.runModal() != 1) return {};

  const Failure& failure = failures[comboGetSelection(dialog, failureItem) - 1];
  return TestOrder{.mode = modes[comboGetSelection(dialog, modeItem) - 1].mode,
                   .width = getDlgItemInt(dialog, widthItem),
                   .height = getDlgItemInt(dialog, heightItem),
                   .shape = BlockShape(comboGetSelection(dialog, shapeItem) - 1),
                   .pictures = getDlgItemInt(dialog, picturesItem),
                   .failingSelector = failure.selector,
                   .failure = failure.result};
}
