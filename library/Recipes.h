#pragma once

#include "Recipe.h"

// The ensembles that come with the program.
void MakePolyLead(Recipe& recipe);
void MakeStrings(Recipe& recipe);
void MakeBass(Recipe& recipe);
void MakePad(Recipe& recipe);
void MakeBell(Recipe& recipe);
void MakeDrums(Recipe& recipe);
void MakeGrains(Recipe& recipe);
void MakeLooper(Recipe& recipe);

// Of these only the instrument, or the macro in it, is kept.
void MakeEmptyInstrument(Recipe& recipe);
void MakeEmptyMacro(Recipe& recipe);
void MakeEffectMacros(Recipe& recipe);
void MakeMixer(Recipe& recipe);
