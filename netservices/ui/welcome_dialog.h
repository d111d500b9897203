#pragma once

#include <optional>
#include <string>

#include "netservices/addresses.h"
#include "widgets/dialog.h"

/// Leads to the maker's pages. It transfers nothing by itself.
class CblWelcomeDialog : public CblDialog {
 public:
  enum Item {
    features = 1022,
    documentation = 1023,
    tips = 1024,
    document = 1025,
    proceed = 1026,
    showAtStart = 1027
  };

  CblWelcomeDialog(QWidget* owner, const ServiceCaller& caller, bool showsAtStart);

 private:
  struct LocalDocument {
    std::string path;
    bool isForPress = false;
  };
  std::optional<LocalDocument> findLocalDocument() const;
  void onCommand(int id) override;

  const ServiceCaller& caller_;
  std::optional<LocalDocument> document_;
};

/// Gives the state of the check box, however the dialog was closed.
bool runWelcomeDialog(QWidget* owner, const ServiceCaller& caller, bool showsAtStart);
