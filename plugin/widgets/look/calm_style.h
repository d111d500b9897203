#pragma once

class QStyle;

/// Flat controls with thin borders, drawn in the colours of the palette. The caller owns the style.
QStyle* makeCalmStyle();
