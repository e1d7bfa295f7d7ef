// A certificate for tests on this machine.
#pragma once

#include <cstdlib>
#include <string>

#include "base/http/stream.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::http {

// Made for 127.0.0.1 and by itself, so that its own file is also that of its authority.
class TestCertificate final {
 public:
  TestCertificate() {
    const std::string make =
        "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj /CN=peer "
        "-addext subjectAltName=IP:127.0.0.1 -keyout " +
        files.key + " -out " + files.chain + " 2>/dev/null";
    if (std::system(make.c_str()) != 0) std::abort();
  }

 private:
  TempFolder folder_;

 public:
  const Certificate files = {folder_.Path("chain.pem"), folder_.Path("key.pem")};
};

}  // namespace kesp::http
