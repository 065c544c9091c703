#pragma once

#include <string>
#include <vector>

#include "model/Forward.h"

// Looking into a file of snapshots; TInstr loads and writes them.

void CheckSnapBankFile(TInOut& stream);  // from its start; throws what loading it would
// False for what is no such file. One that ends early gives the names that it has.
bool ReadSnapshotNames(const ZA::GP::FileName& file, std::vector<std::string>& names);
