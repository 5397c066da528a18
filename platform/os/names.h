// Compares names that are ASCII, such as those of devices, terminals and firmware, without case. Unlike the C library's
// functions these do the same in every locale: to a Turkish one, "I" and "i" are different letters.
#pragma once

#include <string>
#include <string_view>

bool isSameName(std::string_view, std::string_view);
bool isSameName(std::string_view, std::u16string_view);
std::string lowerCase(std::string_view);
