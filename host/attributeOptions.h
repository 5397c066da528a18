// What --rate, --samples, --set and --get do to a task of any kind.
#pragma once

#include "kvaqxfu/tTask.h"
#include "options.h"

// Throws tWrongArguments.
void applySets(nKVEXL200::tTask&, const tOptions&, tStatus2&);

// Of the verified task.
std::string rowsOfChoices(nKVEXL200::tTask&, const tOptions&, tStatus2&);
std::string linesOfGets(nKVEXL200::tTask&, const tOptions&, tStatus2&);
