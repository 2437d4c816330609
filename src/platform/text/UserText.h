#pragma once

// Marks a text that the code hands on until it is looked up in the language of the interface: the check of the string
// tables knows it by this.
constexpr const char* forL(const char* english)
{
    return english;
}
