#pragma once

#include <QWidget>

#include "print/job/print_job.h"
#include "print/ui/printer.h"

// These ask what they must, show the progress and tell of a failure. They are true when the job was done.

/// "Drucken": the print dialog, then the chosen pages of a job that is laid out for `printer.paper()`.
bool askAndPrint(CblPrinter& printer, PrintJob job);
/// "PDF": asks for the file's name.
bool askAndWritePdf(QWidget* owner, const PrintJob& job);
/// Sends the document where the print dialog said.
bool sendDocument(QWidget* owner, const PrintDocument& document, const PrintChoice& choice);
