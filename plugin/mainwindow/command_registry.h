#pragma once

#include <QObject>
#include <QPoint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "mainwindow/command_ids.h"

class QMenu;

/// How the user gave a command.
struct CommandCall {
  Qt::KeyboardModifiers modifiers = {};
  /// Where its button was hit, 0 to 1 from the left and from the top: for buttons whose halves differ.
  QPointF spot = {0.5, 0.5};
  /// Where a menu of the command belongs on the screen.
  QPoint menuPlace = {};
  /// Undoes what has led to the command, when the user cancels its dialog.
  std::function<void()> takeBack = {};

  bool hasShift() const { return modifiers.testFlag(Qt::ShiftModifier); }
  bool hasAlt() const { return modifiers.testFlag(Qt::AltModifier); }
};

/// What a command's button shows.
struct CommandState {
  bool isVisible = true;
  bool isEnabled = true;
  bool isPressed = false;
  bool isInUse = false;    ///< the current frame has this correction
  bool opensMenu = false;  ///< a click doesn't act yet
  std::string art = {};    ///< another symbol than the usual one, by the name of its file
  std::string hint = {};   ///< another tool tip than the usual one
};

/// Without it a command is disabled. Each includes those before it.
enum class Needs {
  nothing,
  preview,
  correctedFrame,  ///< a frame that isn't delivered raw
  tonalFrame,      ///< nor as line art
};

struct Command {
  std::function<void(const CommandCall& call)> run;
  Needs needs = Needs::preview;
  /// A correction: Undo goes back to the frame before it, its button is pressed while it runs, and no other
  /// tool starts meanwhile.
  bool isTool = false;
  /// Asked again whenever frame, picture, preview or preferences have changed, and after every command.
  std::function<CommandState()> state = {};
};

/// All that the user can ask of the main window, by id. A button appears when its command is added:
///
///     workbench.commands().add(command::gradation, {
///         .run = [&](const CommandCall&) { GradationDialog(workbench).runModal(); },
///         .needs = Needs::correctedFrame,
///         .isTool = true,
///         .state = [&] { return CommandState{.isInUse = workbench.frame().curveChangedFlag != 0}; }});
class CommandRegistry : public QObject {
  Q_OBJECT
 public:
  using MenuFiller = std::function<void(QMenu& menu)>;

  explicit CommandRegistry(std::function<bool(Needs)> isMet) : isMet_(std::move(isMet)) {}

  /// Takes the place of a command with the same id.
  void add(int id, Command command);
  bool has(int id) const { return commands_.contains(id); }
  /// The state is not visible when there is no such command.
  CommandState state(int id) const;

  /// It answers false when the command is missing, hidden, disabled or running already.
  bool run(int id, const CommandCall& call = {});
  bool isRunning() const { return !running_.empty(); }
  /// Runs it after the current event; once, however often it is posted until then.
  void post(int id);
  /// Offers the command to `guard` before it runs; it doesn't when a guard says false.
  void addGuard(std::function<bool(int id)> guard) { guards_.push_back(std::move(guard)); }
  /// A command isn't there for as long as `hides` says so.
  void addHider(std::function<bool(int id)> hides) { hiders_.push_back(std::move(hides)); }
  /// Asks the guards, for what does the work of a command without running it.
  bool isAllowed(int id) const;

  /// Entries of the menu that the right mouse button opens on the button `id`, or on the preview. `fill` is
  /// called each time; a line parts its entries from those of others.
  void addMenuEntries(int id, MenuFiller fill) { menus_.emplace(id, std::move(fill)); }
  /// Appends an entry that runs a command, if that is visible.
  void appendEntry(QMenu& menu, int id, const std::string& text);
  void fillMenu(int id, QMenu& menu) const;
  /// It answers false when the menu has no entries.
  bool showMenu(int id, QWidget* owner, QPoint place) const;

  /// Call it when a state has changed for a reason of its own.
  void refresh() { emit statesChanged(); }

 signals:
  void statesChanged();
  /// It is sent before any command, unless that is given while another one runs.
  void starting();
  /// It is sent before a command with `isTool`.
  void toolStarting(int id);
  void finished(int id);

 private:
  std::function<bool(Needs)> isMet_;
  std::map<int, Command> commands_;
  std::multimap<int, MenuFiller> menus_;
  std::vector<std::function<bool(int id)>> guards_, hiders_;
  std::set<int> running_, posted_;
  std::optional<int> runningTool_;
};
