#pragma once

#include <QImage>

class Session;

/// The picture as the host draws it for the monitor, when the user has left that to the host. Otherwise, and
/// when the host fails, it comes back as it is.
QImage displayThroughHost(const Session& session, const QImage& picture);
