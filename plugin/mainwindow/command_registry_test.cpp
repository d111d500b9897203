#include "mainwindow/command_registry.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QMenu>

namespace {

struct Commands : testing::Test {
  Needs met = Needs::preview;
  CommandRegistry commands{[this](Needs needs) { return needs <= met; }};
  int runs = 0;
  Command counted{.run = [this](const CommandCall&) { ++runs; }};
};

TEST_F(Commands, RunOnlyWhenThereAndPossible) {
  EXPECT_FALSE(commands.state(command::print).isVisible);
  EXPECT_FALSE(commands.run(command::print));

  commands.add(command::print, counted);
  EXPECT_TRUE(commands.run(command::print));
  met = Needs::nothing;
  EXPECT_FALSE(commands.state(command::print).isEnabled);
  EXPECT_FALSE(commands.run(command::print));
  met = Needs::preview;
  commands.addGuard([](int id) { return id != command::print; });
  EXPECT_FALSE(commands.run(command::print));
  EXPECT_EQ(runs, 1);
}

TEST_F(Commands, AToolIsPressedWhileItRunsAndKeepsOtherToolsOut) {
  counted.isTool = true;
  commands.add(command::histogram, counted);
  const auto tryOthers = [&](const CommandCall&) {
    EXPECT_TRUE(commands.state(command::gradation).isPressed);
    EXPECT_FALSE(commands.run(command::gradation));
    EXPECT_FALSE(commands.run(command::histogram));
  };
  commands.add(command::gradation, {.run = tryOthers, .isTool = true});
  EXPECT_TRUE(commands.run(command::gradation));
  EXPECT_FALSE(commands.state(command::gradation).isPressed);
  EXPECT_TRUE(commands.run(command::histogram));
}

TEST_F(Commands, PostedOnesRunOnceAndMissingOnesHaveNoEntry) {
  commands.add(command::prescan, counted);
  commands.post(command::prescan);
  commands.post(command::prescan);
  QCoreApplication::processEvents();
  EXPECT_EQ(runs, 1);

  commands.addMenuEntries(command::previewMenu, [&](QMenu& menu) {
    commands.appendEntry(menu, command::prescan, "Vorschau");
    commands.appendEntry(menu, command::print, "Drucken");
  });
  QMenu menu;
  commands.fillMenu(command::previewMenu, menu);
  EXPECT_EQ(menu.actions().size(), 1);
}

}  // namespace
