/*
 * Makes buttons that ask one provider, shared by the whole program, whether their topic has help,
 * and let it show that help when clicked. Visibility is settled while a button is set up, so a
 * provider set later doesn't reveal it.
 */
#include "widgets/controls/help_button.h"

#include <QAbstractButton>

#include "widgets/item_values.h"

static HelpProvider& helpProvider() {
  static HelpProvider provider;
  return provider;
}

void setHelpProvider(HelpProvider provider) {
  helpProvider() = std::move(provider);
}

Node helpButton(int id, int topic, const Art& art) {
  return toolButton(id, art).small().with([topic](QWidget& button) {
    // An empty std::function tests as false, so it isn't called, which would throw.
    setItemShown(button, helpProvider().has && helpProvider().has(topic));
    QObject::connect(&static_cast<QAbstractButton&>(button), &QAbstractButton::clicked, &button,
                     [&button, topic] {
                       if (helpProvider().show) helpProvider().show(*button.window(), topic);
                     });
  });
}
