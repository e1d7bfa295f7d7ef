// Which build of the program is running.
#pragma once

#include <string>

namespace kesp {

// The release, such as "0.1.0-dev"; "dev" when the build named none.
std::string Version();

// The source revision that the program was built from, in seven hexadecimal digits; empty when the build named none.
std::string Revision();

}  // namespace kesp
