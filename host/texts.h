// Values and statuses in words.
#pragma once

#include "kvaqxfu/tValue.h"
#include "kvmiorlp/tProductDescriptor.h"

#include <string>

// The shortest text that gives the same double again.
std::string inFull(double);
// For a person.
std::string rounded(double, int digits = 10);

std::string narrowed(tWideView);
std::u16string widened(std::string_view);

// "kMOD-Q123 (0x7739)"
std::string textOf(const nKVMRX100::tProductDescriptor&);
// Numbers in full, lists with commas.
std::string textOf(const nKVVLU100::iValue&);

// An indented line of two columns.
std::string row(std::string label, const std::string& text);

// The code with its name and place, then a line for each thing that explains it. Devices are named as long as their
// simulation lasts. The row tells what was worked on, for an explanation that names neither a device nor a channel.
std::string explain(const tStatus2&, const std::string& rowOfSubject = {});
