#pragma once

// Every suite; their order is in UnitTests.cpp.
namespace Suites {

void voices();
void enginePid();

}
