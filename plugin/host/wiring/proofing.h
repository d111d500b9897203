#pragma once

class MainWorkbench;
class Proofing;

/// The palette's button for the proofing settings, and the proof in the preview. The workbench owns the
/// result.
Proofing& wireProofing(MainWorkbench& workbench);
