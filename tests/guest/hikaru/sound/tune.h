// The tune has 16 bars of 8 quavers. Each line of text has two bars. A note is a letter and its octave. A dot
// continues the previous note.
#pragma once

enum { Bars = 16, BarSteps = 8 };

static const char melody[] =
    "E5 . . D5 C5 . A4 .    C5 . . A4 G4 . A4 ."
    "G4 . . E4 G4 . C5 .    D5 . . . B4 . D5 ."
    "E5 . . D5 C5 . A4 .    C5 . D5 . E5 . G5 ."
    "A5 . G5 . F5 . D5 .    E5 . . . . . . ."
    "A5 . . G5 A5 . C6 .    B5 . . G5 D5 . G5 ."
    "G5 . . E5 B4 . E5 .    A5 . . . E5 . . ."
    "F5 . A5 . C6 . A5 .    G5 . D5 . G5 . A5 ."
    "G5 . E5 . C5 . E5 .    D5 . . . B4 . . .";

// The chords that the strings play under the melody. Each bar has three notes, with the lowest first.
static const char chords[] =
    "A3 E4 C5   F3 C4 A4   C3 G3 E4   G3 D4 B4"
    "A3 E4 C5   F3 C4 A4   D3 A3 F4   E3 B3 G4"
    "F3 C4 A4   G3 D4 B4   E3 B3 G4   A3 E4 C5"
    "F3 C4 A4   G3 D4 B4   C3 G3 E4   G3 D4 B4";
