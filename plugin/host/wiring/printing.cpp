/*
 * Connects the print command and the light table's contact sheets to the printing code. Both
 * closures hold the workbench by reference and ask it for its session when they run, so the
 * workbench must outlive them.
 */
#include "host/wiring/printing.h"

#include "lighttable/ui/light_table_links.h"
#include "mainwindow/main_workbench.h"
#include "print/job/picture_rows.h"
#include "print/ui/quick_prints.h"
#include "session/session.h"

namespace {

void printCurrentFrame(MainWorkbench& workbench) {
  workbench.showNoticeUnless(&PreferencesRecord::DontWarn_No_Gravimo, Text::printFrameNotice);
  printCurrentImage(workbench.window(), workbench.appStore(),
                    workbench.session().orderFor(workbench.frame()));
}

}  // namespace

void wirePrinting(MainWorkbench& workbench, LightTableLinks& lightTable) {
  lightTable.printContactSheet = [&](QWidget* owner, const ListedPictures& pictures,
                                     const std::string& title) {
    const Session& session = workbench.session();
    // The settings and the working space are read at the moment of printing, so a sheet follows
    // changes made since the wiring.
    printContactSheet(owner, workbench.appStore(),
                      {title, pictures, plainPictureOrders(session.runSettings(), session.workingSpace()),
                       ThumbnailService(session.runSettings())});
  };
  workbench.commands().add(command::print,
                           {.run = [&](const CommandCall&) { printCurrentFrame(workbench); }});
}
