/*
 * Runs the eval command as a process of its own on two small cases, and checks its exit status,
 * its output and its log. The fixture writes the cases to a temporary folder and sends standard
 * output to a file there, so that output and errors can be looked at apart. Models are addresses
 * where nobody answers, or a local service that fails or stays silent.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <string>
#include <utility>
#include <vector>

#include "app/server_for_tests.h"
#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::app {
namespace {

using testing::HasSubstr;
using testing::Not;

// One that a model understands, and one that it does not need.
constexpr char kCases[] =
    R"({"id":"A","phase":"P1","mode":"interactive","device":"phone","recorded_at":"2026-03-11T10:00:00+01:00",)"
    R"("text":"Steht kein Termin an?","expect":[{"capability":"inbox","status":"inbox"}]})"
    "\n"
    R"({"id":"B","mode":"interactive","device":"phone","recorded_at":"2026-03-11T10:00:00+01:00",)"
    R"("text":"Wie spät ist es?","says":["elf"],"expect":[{"capability":"query.time","status":"done"}]})"
    "\n";

std::vector<std::string> ModelAt(const std::string& url) {
  return {"KESP_LLM_URL=" + url, "KESP_LLM_KEY=key", "KESP_LLM_MODELS=m"};
}

class EvalTest : public testing::Test {
 protected:
  EvalTest() { EXPECT_TRUE(file::Replace(cases_, kCases)); }

  std::string Command(std::string_view flags) const {
    // With exec the program takes the place of the shell, so a signal sent to the process reaches
    // the program itself.
    return Format("exec {} eval -cases {} {} > {}", Program(), cases_, flags, folder_.Path("out"));
  }

  // Runs it to its end.
  int Run(std::string_view flags, std::vector<std::string> settings = {}) {
    ProcessForTests process("/bin/sh", {"-c", Command(flags)}, std::move(settings));
    // The result is not looked at, because a run that succeeds never prints this text.
    process.Start("error: ");
    // Signal 0 delivers nothing, so this is the status with which the program ends by itself.
    const int status = process.End(0);
    out_ = file::Read(folder_.Path("out")).value_or("");
    err_ = process.Log();
    return status;
  }

  const TempFolder folder_;
  const std::string cases_ = folder_.Path("cases.jsonl");
  std::string out_;
  std::string err_;
};

TEST_F(EvalTest, GateFailsForWhatIsWrongAlone) {
  const std::vector<std::string> model = ModelAt("http://127.0.0.1:1");  // nobody asks it
  // The phase leaves only case A, which needs a model. The gate has none, so the case takes no
  // path, and that is not counted as wrong.
  EXPECT_EQ(Run("-phase P1", model), 0) << err_;
  EXPECT_THAT(out_, HasSubstr("paths: fastpath 0 · system 0 · translator 0 · none 1\n"));
  EXPECT_EQ(err_, "");
  // Now case B is played too: it was recorded at 10:00 but expects "elf" in the answer, which
  // makes it the one that is silently wrong.
  EXPECT_EQ(Run("", model), 1);
  EXPECT_EQ(err_, "error: 1 silently wrong, 0 wrong (-v shows them)\n");
  // Phases are compared with their case, so "p1" does not find "P1".
  EXPECT_EQ(Run("-phase p1"), 1);
  EXPECT_EQ(err_, "error: no case of phase p1 could be played\n");
}

TEST_F(EvalTest, WholeRunSaysWhatIsMissing) {
  EXPECT_EQ(Run("-llm"), 1);
  EXPECT_THAT(err_, HasSubstr("error: no translator configured: set -providers"));
  // The only translator trial fails, which is 100% and above the usual limit of 5%.
  EXPECT_EQ(Run("-llm", ModelAt("http://127.0.0.1:1")), 1);
  EXPECT_THAT(err_, HasSubstr("1 of 1 translator trials failed (100.0% > 5.0%: provider outage, key or model?)"));
  EXPECT_EQ(Run("-json " + folder_.Path("missing/out.json")), 1);
  EXPECT_THAT(err_, HasSubstr("No such file or directory"));
  EXPECT_EQ(out_, "");
  EXPECT_EQ(Run("-max-errors 5"), 2);
}

TEST_F(EvalTest, InterruptedRunStillWritesItsReports) {
  http::TestService service([](const http::Request&) { return http::Response{.status = 500}; });
  // Requests that get no answer keep the run busy until the signal comes.
  for (int i = 0; i < 10; ++i) service.Fail("", http::kSilence);
  const std::string report = folder_.Path("report.md");
  ProcessForTests process("/bin/sh",
                          {"-c", Command(Format("-models m,n -concurrency 1 -json /dev/stdout -report {}", report))},
                          ModelAt(service.url()));
  ASSERT_TRUE(process.Start("model m …")) << process.Log();
  // Waits for a request to arrive, so that the interrupt falls into a trial and not before it.
  ASSERT_TRUE(service.Await({}));
  EXPECT_EQ(process.End(SIGINT), 1);
  EXPECT_THAT(process.Log(), HasSubstr("error: interrupted\n"));
  EXPECT_THAT(process.Log(), Not(HasSubstr("model n")));
  EXPECT_THAT(*file::Read(report), HasSubstr("run 1: \"Steht kein Termin an?\" (path translator, status inbox)"));
  const std::string out = *file::Read(folder_.Path("out"));
  // The JSON follows the text in the same file, and its opening brace on a line of its own marks
  // where it begins. The line break in front of it does not disturb the parser.
  const size_t end = out.find("\n{\n");
  ASSERT_NE(end, out.npos) << out;
  EXPECT_THAT(out, HasSubstr("sets: cases (default, 2 cases)\n"));
  EXPECT_TRUE(json::Parse(out.substr(end))) << out;
}

}  // namespace
}  // namespace kesp::app
