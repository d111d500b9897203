#pragma once

#include <optional>

#include "film/film_areas.h"

/// Gives the density of a sample from 0 to 1. Near 0 a channel shows a camera's tone curve or its noise
/// rather than the film, so the density levels off there.
double densityOfSample(double sample, double sourceGamma);

/// Gives the samples that become white (`low`) and black (`high`) in each channel; nothing without any film.
/// `tolerance` widens the share of the picture that may lie beyond them.
std::optional<SampleRange> measureFilmRange(const FilmAreas& film, double sourceGamma, double tolerance);
