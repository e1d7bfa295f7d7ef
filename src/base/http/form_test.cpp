/*
 * Feeds bodies to ReadForm through a fake request that hands them out in pieces of a chosen size,
 * and compares what was read as plain text. Shown turns a form or its error into one text, so that
 * good and bad bodies stand in the same table. Further tests look at the limits, at the order of
 * fields from body and URL, at the way through SetForm and back, and at real uploads that curl
 * sends to a server. The last one checks the coding of URLs by itself.
 */
#include "base/http/form.h"

#include <gtest/gtest.h>

#include "base/http/server.h"
#include "base/http/url.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::http {
namespace {

// A body that arrives in pieces of one size.
struct Upload final : Incoming {
  Upload(std::string_view type, std::string bytes, size_t size) : body(std::move(bytes)), piece(size) {
    headers = {{"content-type", std::string(type)}};
  }

  Result<std::string> Read() override {
    // Looked at before a piece is taken, so the body may pass the limit by up to one piece before
    // a read fails. `sent` stays as it is then, and further reads fail as well.
    if (sent > body_limit) return Error("request body too large", BodyTooLarge());
    // At the end `sent` equals the body's size, where substr gives an empty text: the sign that
    // the body is over.
    const std::string next = body.substr(sent, piece);
    sent += next.size();
    return next;
  }

  const std::string body;
  const size_t piece;
  size_t sent = 0;
};

// Everything in the form, a line each.
std::string Shown(const Result<Form>& form) {
  if (!form) return form.error().text();
  std::string text;
  for (const Parameter& field : form->fields) text += Format("{}={}\n", field.name, field.value);
  for (const Form::File& file : form->files) text += Format("{}: {} {}\n", file.field, file.name, file.content);
  return text;
}

// Capitals, another parameter in front and quotes around the boundary: the reader has to cope with
// all three.
constexpr char kType[] = "Multipart/Form-Data; charset=utf-8; boundary=\"b\"";

// Leaves the form open: who builds a whole one adds "--b--". In this namespace the name hides the
// struct Part of form.h.
std::string Part(std::string_view disposition, std::string_view content) {
  return Format("--b\r\nContent-Disposition: form-data; {}\r\n\r\n{}\r\n", disposition, content);
}

TEST(Form, ReadsWhatDevicesSend) {
  const std::string field = Part("name=id", "7");
  // A form within a form, whose boundary "bc" begins like the outer "b". The reader must look at
  // what follows "--b" before it ends a part, or it would cut this content short.
  const std::string inner = "--bc\r\nContent-Disposition: form-data; name=x\r\n\r\n1\r\n--bc--";
  const std::string cut_off = "form cut off";
  // With hyphens alone, boundary and the "--" around it run together: the closing line is 74
  // hyphens.
  const std::string long_boundary(70, '-');
  // Whole forms come first, failures after the blank line. An empty file name makes a field, not a
  // file. Of the percent codes in names only some are undone: %22, %0D and %0A are, %41 stays. The
  // 40,000 bytes count as cut off without an end of the header, and as a header too large with
  // one.
  const struct {
    std::string type;
    std::string body;
    std::string shown;
  } cases[] = {
      {kType, field + Part("name=\"audio\"; filename=\"memo.M4A\"", "\r\n--\r\n-") + "--b--",
       "id=7\naudio: memo.M4A \r\n--\r\n-\n"},
      {kType, "for old mail programs\r\n" + field + "--b--\r\nand a last word", "id=7\n"},
      {kType, "--b--", ""},
      {kType, Part("name=a", "") + "--b--\r\n", "a=\n"},
      {kType, Part("name=a; filename=\"\"", "") + Part("name=a; filename=f", "") + "--b--", "a=\na: f \n"},
      {kType, Part("name=a", inner) + "--b--", "a=" + inner + "\n"},
      {kType, "--b\r\n\r\nnameless\r\n" + field + "--b--", "id=7\n"},
      {kType, "--b\r\ncontent-type: text/plain\r\ncontent-disposition:form-data;name=a\r\n\r\n1\r\n--b--", "a=1\n"},
      {kType, Part(R"(name="a%22"; filename="%22%0D%0A%41")", "1") + "--b--", "a\": \"\r\n%41 1\n"},
      {kType, Part(R"(name="a"; filename="\"q\".wav")", "1") + "--b--", "a: \"q\".wav 1\n"},
      {"multipart/form-data; boundary=" + long_boundary,
       "--" + long_boundary + "\r\nContent-Disposition: form-data; name=a\r\n\r\n--\r\n--" + long_boundary + "--",
       "a=--\n"},
      {"application/x-www-form-urlencoded; charset=utf-8", "id=7&text=gr%C3%BCn+%2B", "id=7\ntext=grün +\n"},
      {"application/x-www-form-urlencoded", "", ""},

      {kType, "", cut_off},
      {kType, field, cut_off},
      {kType, field + "--b", cut_off},
      {kType, field + "--b-", cut_off},
      {kType, "--b\r\nContent-Disposition: form-data; name=a", cut_off},
      {kType, "--b\r\n" + std::string(40'000, 'x'), cut_off},
      {kType, "--b\r\n" + std::string(40'000, 'x') + "\r\n\r\n\r\n--b--", "form with a header too large"},
      {kType, Part("name=\"a", "1") + "--b--", "form with a malformed header"},
      {"application/x-www-form-urlencoded", "id=%", "malformed form"},
      {"multipart/form-data", field + "--b--", "not a form"},
      {"multipart/mixed; boundary=b", field + "--b--", "not a form"},
      {"audio/wav", "RIFF", "not a form"},
      {"", "", "not a form"},
  };
  for (const auto& [type, body, shown] : cases) {
    // Pieces of one byte split each delimiter and line break, while a million bytes bring any body
    // here at once. The result must not depend on it.
    for (const size_t piece : {1, 2, 3, 5, 16, 1'000'000}) {
      Upload upload(type, body, piece);
      upload.body_limit = 1 << 20;
      EXPECT_EQ(Shown(ReadForm(upload)), shown) << type << "\n" << body.substr(0, 200) << "\nin pieces of " << piece;
    }
  }
}

TEST(Form, HasLimits) {
  std::string many;
  for (int i = 0; i < 10'000; ++i) many += Part("name=a", "1");
  Upload parts(kType, many + "--b--", 16 << 10);
  // The 10,000 parts of 50 bytes make 500,000 bytes, far above the default limit of 65,536. Twice
  // their size leaves their number as the only thing to refuse.
  parts.body_limit = many.size() * 2;
  EXPECT_EQ(Shown(ReadForm(parts)), "form with too many parts");

  for (const char* type : {kType, "application/x-www-form-urlencoded"}) {
    // Keeps the default limit: after 66 pieces 66,000 bytes are sent, and the 67th read fails.
    // ReadForm has to pass on the payload of that error, by which callers tell it from a malformed
    // form.
    Upload large(type, std::string(200'000, 'x'), 1000);
    EXPECT_TRUE(ReadForm(large).error().Is<BodyTooLarge>());
  }
}

TEST(Form, FieldsOfTheBodyComeBeforeThoseOfTheUrl) {
  Upload upload(kType, Part("name=id", "7") + "--b--", 100);
  // "id" stands in both places, and Value takes the first, so the order of the fields decides.
  upload.query = {{"id", "8"}, {"language", "de"}};
  const Form form = ReadForm(upload).value();
  EXPECT_EQ(form.Value("id"), "7");
  EXPECT_EQ(form.Value("language"), "de");
  EXPECT_EQ(form.Value("origin"), "");
}

TEST(Form, ArrivesAsItWasSent) {
  std::string recording;
  // Unsigned numbers wrap when i * i outgrows 32 bits, so the bytes are the same in every run.
  for (uint32_t i = 0; i < 300'000; ++i) recording += static_cast<char>(i * i >> 7);
  Request request = {"POST", "http://service.example"};
  SetForm(request, {{{"file", recording, "a\"\r\nX-Evil: 1\r\n\r\n\\"}, {"model", "tiny"}, {"prompt", ""}}});
  // The line breaks in the file name have to arrive as %0D%0A. Written as they are, they would end
  // the header and begin another.
  EXPECT_TRUE(request.body.contains("; filename=\"a%22%0D%0AX-Evil: 1%0D%0A%0D%0A%5C\"\r\nContent-Type: "));

  Upload upload(Find(request.headers, "Content-Type"), request.body, 7777);
  upload.body_limit = 1 << 20;
  Form form = ReadForm(upload).value();
  EXPECT_EQ(form.fields, (std::vector<Parameter>{{"model", "tiny"}, {"prompt", ""}}));
  // Stops the test on null, because the next check reads through the pointer.
  ASSERT_NE(form.FileIn("file"), nullptr);
  EXPECT_EQ(form.FileIn("file")->content, recording);
  EXPECT_EQ(form.FileIn("model"), nullptr);
}

TEST(Form, TakesUploadsOfCurl) {
  // Declared before the server, whose handler writes to it, so that it outlives the server.
  std::string shown;
  Server server([&shown](const Context&, Incoming& request, Reply&) { shown += Shown(ReadForm(request)); });
  const TempFolder folder;
  ASSERT_TRUE(file::Replace(folder.Path("say \"ü\".wav"), "RIFF"));
  const std::string command =
      Format(R"(curl --silent --noproxy '*' -F 'audio=@"{}/say \"ü\".wav"' -F id=7 http://127.0.0.1:{} --next )"
             R"(--silent --noproxy '*' --data-urlencode 'text=a & b' http://127.0.0.1:{})",
             folder.Path("."), server.Listen("127.0.0.1:0").value(), server.Listen("127.0.0.1:0").value());
  ASSERT_EQ(std::system(command.c_str()), 0);
  // The handler writes to `shown` on the server's side, so the server has to stop before the text
  // is compared.
  ASSERT_TRUE(server.Stop(Context().Within(std::chrono::seconds(20))));
  EXPECT_EQ(shown, "id=7\naudio: say \"ü\".wav RIFF\ntext=a & b\n");
}

TEST(Url, EveryTextSurvives) {
  std::string text;
  // All 256 bytes, among them zero, "%", "&" and "+", which would change the meaning of a query if
  // they stood there bare.
  for (int byte = 0; byte < 256; ++byte) text += static_cast<char>(byte);
  EXPECT_EQ(DecodeSegment(EncodeSegment(text)), text);
  EXPECT_EQ(ReadQuery("a=" + EncodeValue(text)).value(), (std::vector<Parameter>{{"a", text}}));
  EXPECT_EQ(EncodeSegment("a b/ü"), "a%20b%2F%C3%BC");
}

}  // namespace
}  // namespace kesp::http
