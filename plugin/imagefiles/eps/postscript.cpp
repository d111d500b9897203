/*
 * Builds the PostScript text that stands before the binary rows of an EPS picture. `procedures`
 * joins the pieces: sizes and scale, the common operators, the program for one colour model, and
 * last the call that starts reading. Each of these programs defines `beginimage`, so the same call
 * serves them all. Which branch draws is decided only when the file is printed, from the
 * interpreter's language level, its colours and the inks it is separating.
 */
#include "imagefiles/eps/postscript.h"

#include "platform/text.h"

namespace {

/// Programs that make separations replace the operators; the picture needs the real ones.
constexpr std::string_view commonProcedures = R"(/sysimage systemdict /image get def
/syssettransfer systemdict /settransfer get def
/transfer systemdict /currenttransfer get exec def
/blank 0 transfer 1 transfer eq def
/negative 0 transfer 0.5 blank {lt} {gt} ifelse def
/level2 /languagelevel where {pop languagelevel 2 ge} {false} ifelse def
/placement [cols 0 0 rows neg 0 rows] def
/strings [planes {cols string} repeat] def
/readrow {strings {currentfile exch readstring pop pop} forall} bind def
/imagedict {
  8 dict begin
  /DataSource exch def /Decode exch def
  /MultipleDataSources Decode length 2 gt def
  /ImageType 1 def /Width cols def /Height rows def
  /ImageMatrix placement def /BitsPerComponent 8 def
  currentdict end
} bind def
/drawplane {
  /inverted exch def /plane exch def
  level2 {
    /DeviceGray setcolorspace
    inverted {[1 0]} {[0 1]} ifelse {readrow strings plane get} imagedict
  } {
    inverted {{1 exch sub transfer} syssettransfer} if
    cols rows 8 placement {readrow strings plane get}
  } ifelse
  sysimage
} bind def
)";

// `false` leaves the plane uninverted, so byte 0 is black and 255 white.
constexpr std::string_view drawGrey = "/beginimage {0 false drawplane} bind def\n";

// Only the first source calls `readrow`, which reads a row of every plane; the others pick up
// strings it has filled, so it must stay first. `getinterval` leaves the last plane out of the
// colours, and `drawgrey` shows just that one.
constexpr std::string_view colorProcedures = R"(/hascolor statusdict /processcolors known
  {statusdict /processcolors get exec 1 gt} {systemdict /colorimage known} ifelse def
/sources [{readrow strings 0 get} {strings 1 get} {strings 2 get} {strings 3 get}]
  0 planes 1 sub getinterval def
/drawcolors {
  level2 {setcolorspace sources imagedict sysimage}
  {pop pop cols rows 8 placement sources aload pop true planes 1 sub colorimage} ifelse
} bind def
/drawgrey {planes 1 sub false drawplane} bind def
)";

constexpr std::string_view drawRgb =
    "/beginimage {hascolor {[0 1 0 1 0 1] /DeviceRGB drawcolors} {drawgrey} ifelse} bind def\n";

// A stored byte of 128 decodes to 0 for a* and b*. For white, L* 100 gives (16 + 100) / 116 = 1,
// `cube` keeps it 1, and the result is the white point itself.
constexpr std::string_view drawLab =
    R"(/cube {dup 6 29 div ge {dup dup mul mul} {4 29 div sub 108 841 div mul} ifelse} bind def
/beginimage {
  hascolor level2 and {
    [0 100 -128 127 -128 127]
    [/CIEBasedABC 5 dict begin
      /RangeABC [0 100 -128 127 -128 127] def
      /DecodeABC [{16 add 116 div} {500 div} {200 div}] def
      /MatrixABC [1 1 1 1 0 0 0 0 -1] def
      /RangeLMN [-1 2 0 1 -1 2] def
      /DecodeLMN [[0.9642 1 0.8249] {[/cube load /exec load 4 -1 roll /mul load] cvx} forall] def
      /WhitePoint [0.9642 1 0.8249] def
    currentdict end] drawcolors
  } {drawgrey} ifelse
} bind def
)";

/// Band 0 is all inks, 1 to 4 the one that is being separated, 5 grey, 6 a plate that gets nothing.
constexpr std::string_view drawCmyk =
    R"(/prints {gsave setcmykcolor systemdict /currentgray get exec 1 lt grestore} def
/inks /setcmykcolor where {
  pop [1 0 0 0 prints {1} if 0 1 0 0 prints {2} if 0 0 1 0 prints {3} if 0 0 0 1 prints {4} if]
} {[1 2 3 4]} ifelse def
/band blank inks length 0 eq or {6} {inks length 1 eq {inks 0 get} {hascolor {0} {5} ifelse} ifelse} ifelse def
/beginimage {
  band 0 eq {[0 1 0 1 0 1 0 1] /DeviceCMYK drawcolors} {
    band 6 eq {negative {{pop 0}} {{pop 1}} ifelse syssettransfer} if
    band 5 ge {drawgrey} {band 1 sub true drawplane} ifelse
  } ifelse
} bind def
)";

// The shared part must come first: the CMYK program already runs `hascolor` while it defines
// `band`.
std::string drawingOf(PixelColor color) {
  switch (color) {
    case PixelColor::rgb:
      return std::string(colorProcedures).append(drawRgb);
    case PixelColor::lab:
      return std::string(colorProcedures).append(drawLab);
    case PixelColor::cmyk:
      return std::string(colorProcedures).append(drawCmyk);
    default:
      return std::string(drawGrey);
  }
}

std::string procedures(const RowFormat& format, int planes, const std::string& drawing) {
  constexpr std::string_view call = "beginimage\n";
  // The count includes the call line of 11 bytes: 100 by 50 pixels in 4 planes give 20,000 + 11 =
  // 20,011.
  const std::int64_t binaryBytes = std::int64_t(format.width) * format.height * planes + std::ssize(call);
  std::string text = "gsave\n40 dict begin\ngsave\n";
  // These must precede the common procedures, where `placement` and `strings` use them as soon as
  // they are defined.
  text += "/cols " + std::to_string(format.width) + " def /rows " + std::to_string(format.height) +
          " def /planes " + std::to_string(planes) + " def\n";
  // Pixels become points: 600 columns at 300 pixels per inch are 144 points wide.
  text += "cols 72 mul " + formatFixedPoint(format.xResolution, 4) + " div rows 72 mul " +
          formatFixedPoint(format.yResolution, 4) + " div scale\n";
  text.append(commonProcedures).append(drawing);
  // The data must follow the newline directly, because `readstring` starts at the very next byte.
  return text.append("%%BeginBinary: " + std::to_string(binaryBytes) + "\n").append(call);
}

}  // namespace

// The added plane is the grey one, so an RGB picture has 4.
std::string compositeProcedures(const RowFormat& format) {
  return procedures(format, format.channels() + 1, drawingOf(format.color));
}

// Takes only size and resolution from the format; its colour doesn't matter.
std::string plateProcedures(const RowFormat& format) {
  return procedures(format, 1, drawingOf(PixelColor::grey));
}
