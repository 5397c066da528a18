// Values and statuses in words, as run-task prints them.
#pragma once

#include "bench.h"
#include "kvaqxfu/tValue.h"

#include <string>

// The shortest text that gives the same double again.
std::string inFull(double);
// Answers a number as a person would want to read it.
std::string rounded(double, int digits = 10);

std::string narrowed(tWideView);
std::u16string widened(std::string_view);

// Answers a product's name and ID, such as "kMOD-Q123 (0x7739)".
std::string textOf(const tBenchProduct&);
// Answers numbers in full, and lists with commas.
std::string textOf(const nKVVLU100::iValue&);

// Answers an indented line of two columns.
std::string row(std::string label, const std::string& text, size_t labelWidth = 26);

// Explains a status: its code with its name, a line for each thing that explains it, and the place that reported it.
// Devices are shown by name as long as their simulation lasts. The row tells what was worked on, for an explanation
// that names neither a device nor a channel.
std::string explain(const tStatus2&, const std::string& rowOfSubject = {});
