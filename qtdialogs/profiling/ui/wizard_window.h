#pragma once

#include <map>
#include <string>
#include <vector>

#include "widgets/dialog.h"

/// A window that leads through pages, with buttons to go back and on. It stays open beside the others.
class WizardWindow : public CblDialog {
 public:
  enum Item { back = 1001, next, title, subtitle, firstPage = 1010 };
  struct Page {
    std::string title, subtitle;
    Nodes content;
  };

  std::size_t currentPage() const { return current_; }

 protected:
  using CblDialog::CblDialog;
  /// All pages get `pageSize`, so that the buttons stay under the pointer. `beside` stands to the left of the
  /// buttons. `hints` are those of the items of the pages.
  void setPages(const std::vector<Page>& pages, QSize pageSize, const Nodes& beside,
                std::map<int, std::string> hints);
  /// Call it when `isComplete` may have changed.
  void updateButtons();
  /// Puts the focus where the page goes on: into its first field, or else on the button that comes next.
  void focusPage();

  /// Tells whether the user may go on from the current page.
  virtual bool isComplete() const = 0;
  /// The button of the last page was pressed.
  virtual void accept() { endDialog(okCommand); }
  void onCommand(int id) override;

 private:
  void showPage(std::size_t page);

  std::vector<std::pair<std::string, std::string>> titles_;
  std::size_t current_ = 0;
};
