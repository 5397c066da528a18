// Whether a task is what its settings say, whatever came before.
#pragma once

#include "kvaqxfu/tTask.h"

// Verifies the task, and a new one with the same channels and wishes. Tells how the verdicts differ, or the values,
// records and control lists; nothing when they are the same.
std::string differenceFromNewTask(nKVEXL200::tTask&);

// The same of two tasks that are verified.
std::string differenceOf(nKVEXL200::tTask& before, nKVEXL200::tTask& after);

// Of the records alone, but for their IDs: those of a watchdog too.
std::string differenceOfRecords(const nKVEXL200::tTaskRecords& before, const nKVEXL200::tTaskRecords& after);

// The records as bytes, without the names that are new each time.
std::vector<std::string> recordsOf(const nKVEXL200::tTask&);

// All attributes that have a name, and those without one that experts are known to serve.
const std::vector<uint32_t>& attributeIDs();
