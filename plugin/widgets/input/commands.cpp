#include "widgets/input/commands.h"

#include <QMenu>
#include <algorithm>

#include "widgets/dialog.h"
#include "widgets/literal_text.h"

static constexpr Accelerator mainTable[] = {
    {Qt::CTRL | Qt::Key_Z, 40001},          {Qt::ALT | Qt::Key_Period, 40002},
    {Qt::ALT | Qt::Key_Plus, 40003},        {Qt::ALT | Qt::Key_Minus, 40004},
    {Qt::CTRL | Qt::Key_W, 40007},          {Qt::CTRL | Qt::Key_A, 40008},
    {Qt::ALT | Qt::Key_0, 40009},           {Qt::ALT | Qt::Key_1, 40010},
    {Qt::ALT | Qt::Key_2, 40011},           {Qt::ALT | Qt::Key_3, 40012},
    {Qt::ALT | Qt::Key_4, 40013},           {Qt::ALT | Qt::Key_5, 40014},
    {Qt::ALT | Qt::Key_6, 40015},           {Qt::ALT | Qt::Key_7, 40016},
    {Qt::ALT | Qt::Key_8, 40017},           {Qt::ALT | Qt::Key_9, 40018},
    {Qt::CTRL | Qt::Key_J, 40019},          {Qt::ALT | Qt::Key_Comma, 40020},
    {Qt::CTRL | Qt::Key_Q, 40021},          {Qt::CTRL | Qt::Key_N, 40022},
    {Qt::CTRL | Qt::Key_S, 40023},          {Qt::ALT | Qt::Key_F4, 40024},
    {Qt::CTRL | Qt::ALT | Qt::Key_1, 1060}, {Qt::CTRL | Qt::ALT | Qt::Key_2, 1065},
    {Qt::CTRL | Qt::ALT | Qt::Key_3, 1064}, {Qt::CTRL | Qt::ALT | Qt::Key_4, 1063},
    {Qt::CTRL | Qt::ALT | Qt::Key_5, 1061}, {Qt::CTRL | Qt::ALT | Qt::Key_6, 1062},
    {Qt::CTRL | Qt::ALT | Qt::Key_7, 1066}, {Qt::CTRL | Qt::ALT | Qt::Key_8, 1058},
};

static constexpr Accelerator jobManagerTable[] = {
    {Qt::CTRL | Qt::Key_C, 40026},
    {Qt::CTRL | Qt::Key_V, 40027},
    {Qt::CTRL | Qt::Key_X, 40020},
};

const std::span<const Accelerator> mainAccelerators = mainTable;
const std::span<const Accelerator> jobManagerAccelerators = jobManagerTable;

int findAccelerator(std::span<const Accelerator> table, QKeyCombination pressed) {
  Qt::KeyboardModifiers modifiers = pressed.keyboardModifiers() & ~Qt::KeypadModifier;
  // Where a sign needs Shift depends on the keyboard.
  bool isSign = pressed.key() < Qt::Key_0 || (pressed.key() > Qt::Key_9 && pressed.key() < Qt::Key_A);
  if (isSign) modifiers &= ~Qt::ShiftModifier;
  auto found = std::ranges::find(table, QKeyCombination(modifiers, pressed.key()), &Accelerator::key);
  return found == table.end() ? 0 : found->command;
}

QAction* addCommand(QMenu& menu, CblDialog& dialog, int command, const std::string& text) {
  QAction* action = menu.addAction(literalText(text));
  QObject::connect(action, &QAction::triggered, &dialog, [&dialog, command] { dialog.sendCommand(command); });
  return action;
}
