#pragma once

class JobRunner;
class QWidget;

/// Lets the user choose saved jobs, and runs them one after the other.
void runMultiJobDialog(QWidget* owner, JobRunner& runner);
