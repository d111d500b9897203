#pragma once

#include <QObject>
#include <QWidget>
#include <optional>
#include <string>
#include <vector>

#include "print/job/printer_setup.h"
#include "print/ui/system_dialogs.h"
#include "widgets/background_work.h"

struct PrintChoice {
  PrinterSetup setup;      ///< Its options hold copies, collation and sides too.
  std::vector<int> pages;  ///< from 0, in the order of printing
  bool onlySelection = false;
  std::string pdfPath;  ///< The user wants this file in place of a print.
};

/// The chosen printer of a window, with the dialogs that set it up. Every change is stored at once.
class CblPrinter : public QObject {
  Q_OBJECT

 public:
  /// The stored paper holds from the start. `owner` owns the dialogs and must outlive this.
  CblPrinter(TaggedRecordFile& appStore, QWidget* owner);

  /// Asks the server in the background for its printers, and takes the stored one or else the default.
  void loadPrinter();
  /// Looks in the background for printers that were added or removed since. The chosen one stays.
  void updateList();

  /// It is false until the server has answered.
  bool hasPrinter() const { return isConfirmed_ && setup_.hasPrinter(); }
  /// Tells the user why `hasPrinter` is false.
  const std::string& whyNoPrinter() const { return whyNoPrinter_; }
  const std::vector<std::string>& listPrinters() const { return names_; }
  const std::string& getDeviceName() const { return setup_.queue.name; }
  std::string describeMedia() const { return setup_.describeMedia(); }
  const PrinterSetup& setup() const { return setup_; }
  /// The paper's size, its printable rectangle and its page rectangle.
  Paper paper() const { return setup_.paper(); }
  /// The paper that was chosen or given. Another printer doesn't change it, and may lack it. It is unset
  /// until the first printer has proposed one.
  const std::optional<PaperFormat>& format() const { return format_; }
  void useFormat(const PaperFormat& format);

  // These wait for the server or the user and show their own failures. They are true when they were done.
  bool selectPrinter(const std::string& name);
  bool pageSetup();
  bool printerProperties();

  /// With `keepsSetup`, another printer that is chosen there is taken over; when it lacks the paper or
  /// reaches another part of it, the user is told and nothing is answered. Without it, what is chosen holds
  /// for this one print.
  std::optional<PrintChoice> printDialog(const PrintRequest& request);

  QWidget* owner() const { return owner_; }

 signals:
  /// The list, the printer, its paper or its options have changed.
  void changed();

 private:
  struct Found {
    std::vector<std::string> names;
    PrinterSetup setup;
  };
  static Found findPrinter(const PrinterSetup& stored, Progress& progress);
  void takeFound(const Found& found);
  void takeFailure(const std::string& reason);
  bool refresh();
  std::optional<PrintQueue> readQueue(const std::string& name);
  PrinterSetup onOwnPaper(const PrinterSetup& setup) const;
  void take(const PrinterSetup& setup);
  /// The user may have chosen another paper.
  void takeChosen(const PrinterSetup& setup);

  TaggedRecordFile& store_;
  QWidget* owner_;
  PrinterSetup setup_;
  std::optional<PaperFormat> format_;
  std::vector<std::string> names_;
  std::string whyNoPrinter_;
  bool isConfirmed_ = false;
  BackgroundWork loading_, listing_;
};
