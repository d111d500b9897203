#pragma once

#include "document/image_profile.h"

class QWidget;

/// Asks which profile describes the picture. It gives nothing when the dialog is closed without an answer.
std::optional<ProfileAssignment> runAssignProfileDialog(QWidget* owner, const ProfileQuestion& question);
