#pragma once

class Session;

/// Gives the notices their memory and the file chooser its preview, until the acquisition ends.
void wireToolkitServices(Session& session);
