#pragma once

#include <QSize>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class QPainter;
class QWidget;

/// How a number field shows the position of a slider.
struct NumberScale {
  double minimum, maximum;
  int decimals = 0;
  std::function<double(int)> numberFromSlider = [](int position) { return position; };
  std::function<int(double)> sliderFromNumber = [](double number) { return static_cast<int>(number); };
};

/// One piece of a dialog's description: a control, or an arrangement of further pieces. A dialog is written
/// as what it holds, and the layout follows from that:
///
///     Node sharpenDialog() {
///       return column({
///           group("Unschärfe-Maskierung", {
///               row({label("Stärke:"), slider(1514, 0, 500), number(1211)}),
///               row({label("Schwellwert:"), slider(1515, 0, 64), number(1041)})}),
///           check(1647, "Automatische Schärfung"),
///           row({space(), button(2, "Abbrechen"), defaultButton(1, "OK")})});
///     }
///
/// The number is the item's id and the command that it sends. Texts of the string table come in with
/// `stringText`; all texts are shown as they stand, also with "&" and "<". Rows that begin with a label or
/// picture line up, and so do the numbers and units behind their sliders. A check box or radio button before
/// a value does the same as a label.
struct Node {
  enum class Kind {
    control,
    label,
    choice,
    slider,
    field,
    number,
    defaultButton,
    row,
    column,
    table,
    pages,
    space
  };
  Kind kind = Kind::control;
  int id = 0;
  std::function<QWidget*()> make = {};  ///< the control, or the frame around `children`
  std::vector<Node> children = {};
  std::string title = {};                 ///< as a page
  std::optional<NumberScale> scale = {};  ///< of a number that follows the slider in its row
};
using Nodes = std::vector<Node>;

// Arrangements.

Node column(Nodes children);
Node row(Nodes children);
/// Rows whose cells stand exactly below one another, such as a table of numbers; `space()` leaves a cell
/// empty.
Node table(Nodes rows);
/// Takes the room that is left over.
Node space();
/// A titled group. The radio buttons of one group, panel or page exclude one another.
Node group(const std::string& title, Nodes children);
Node group(int id, const std::string& title, Nodes children);
/// An untitled part of the dialog that is shown and hidden as a whole.
Node panel(int id, Nodes children);
Node tabs(int id, Nodes pages);
Node page(const std::string& title, Nodes children);
/// Tabs without pages, for one set of controls that shows one of several things.
Node tabBar(int id, const std::vector<std::string>& titles = {});

// Texts and pictures.

Node label(const std::string& text);
Node label(int id, const std::string& text = {});
/// Longer text that is wrapped to the width of the dialog.
Node paragraph(int id, const std::string& text = {});
/// A paragraph that makes the dialog wide enough to be read well: what a dialog has to say.
Node message(int id, const std::string& text);
Node headline(int id, const std::string& text = {});
/// `art` is the number of a picture in the table of artwork.
Node picture(int id, int art, int size = 24);
/// A text that opens `target`, a web address or a file.
Node link(int id, const std::string& text, const std::string& target);
/// An area of at least `size` that `paint` fills. Call `update()` on the item to have it painted anew.
Node canvas(int id, QSize size, const std::function<void(QPainter& painter, QSize size)>& paint);

// Buttons and choices.

Node button(int id, const std::string& text);
/// The button that Enter presses.
Node defaultButton(int id, const std::string& text);
/// A button with a picture and no text.
Node toolButton(int id, int art);
/// A unit behind a value that changes with each click.
Node unitButton(int id, const std::string& text);
Node check(int id, const std::string& text);
Node radio(int id, const std::string& text);
Node combo(int id, const std::vector<std::string>& entries = {});
Node editableCombo(int id, const std::vector<std::string>& entries = {});
Node list(int id, const std::vector<std::string>& entries = {});
Node tree(int id, const std::vector<std::string>& columns);

// Values.

Node edit(int id, const std::string& text = {});
Node multilineEdit(int id, const std::string& text = {});
Node number(int id, double minimum, double maximum, int decimals = 0);
/// Shows the value of the slider or spin in its row, and moves it; without a scale the number is the
/// position.
Node number(int id);
Node number(int id, NumberScale scale);
Node slider(int id, int minimum, int maximum);
/// Two small arrows that step a value.
Node spin(int id, int minimum, int maximum);
Node progressBar(int id);

/// Any other control: `control<CurveGraph>(1107)`.
template <class Widget, class... Arguments>
Node control(int id, Arguments... arguments) {
  return {.id = id, .make = [=] { return new Widget(arguments...); }};
}
