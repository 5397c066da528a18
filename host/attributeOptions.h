// What the options --rate, --samples, --set and --get do to a task of any kind.
#pragma once

#include "kvaqxfu/tTask.h"
#include "options.h"

// Sets what the options ask for. A value that doesn't suit its attribute throws `tWrongArguments`.
void applySets(nKVEXL200::tTask&, const tOptions&, tStatus2&);

// Answers a row for each attribute that was set, with what the task has coerced it to. The task has to be verified.
std::string rowsOfChoices(nKVEXL200::tTask&, const tOptions&, tStatus2&);
// Answers "ATTRIBUTE = VALUE" for each --get. The task has to be verified.
std::string linesOfGets(nKVEXL200::tTask&, const tOptions&, tStatus2&);
