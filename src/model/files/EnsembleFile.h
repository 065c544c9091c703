#pragma once

#include "model/Forward.h"

// Whole documents. All throw std::logic_error with a text for the user.

// Throws when this is no ensemble, one of a newer program, or one of an earlier version that can't be read. What is
// damaged further on in a present file shows only in reading, unless `always` has that read on trial too.
void CheckEnsembleFile(const ZA::GP::FileName& file, bool always = false);
// Into an ensemble that was cleared, and it is empty again after a failure. TEnsemble::UpdateModulesFull starts it.
void ReadEnsembleFile(TEnsemble& ensemble, const ZA::GP::FileName& file);
// A failed save leaves the old file as it was. Asks nothing: see TEnsemble::ConfirmSampleMapStorage.
void WriteEnsembleFile(TEnsemble& ensemble, const ZA::GP::FileName& file);

// Ends the save of an ensemble or a module. A backup that fails is told of, and stops nothing.
void CommitWithBackup(class TSaveFile& stream, const ZA::GP::FileName& file, const DocumentHost& app);

void ReadEnsemble(TEnsemble& ensemble, TInOut& stream);
void WriteEnsemble(TEnsemble& ensemble, TInOut& stream);

// What a new document holds: an Audio In and an Audio Out.
void BuildDefaultEnsemble(TEnsemble& ensemble);
