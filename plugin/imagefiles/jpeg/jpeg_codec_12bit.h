/*
 * Declares factories that hand out 12 bit decoders and encoders as plain JpegDecoder and
 * JpegEncoder, so callers need no class for that depth.
 */
#pragma once

#include "imagefiles/jpeg/jpeg_codec.h"

std::unique_ptr<JpegDecoder> createJpegDecoder12Bit(CblFileStream& stream, std::int64_t start,
                                                    const JpegHeader& header, int reduction);
std::unique_ptr<JpegEncoder> createJpegEncoder12Bit(CblFileStream& destination,
                                                    const JpegEncoderSettings& settings);
