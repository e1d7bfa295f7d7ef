/*
 * Checks the reading and writing of chat messages on JSON examples. Said wraps a content in an
 * event with fixed sender, id and time, sends it through ReadMessage and gives the result back as
 * JSON, so a case is just a pair of texts. The first test covers kinds, attachments, limits and
 * events that are no messages, the second the cutting of quotations, and the third compares what
 * Write makes with the exact JSON.
 */
#include "messaging/matrix/message.h"

#include <gmock/gmock.h>

#include <string>
#include <string_view>

#include "base/text.h"

namespace kesp::messaging::matrix {
namespace {

json::Value Parse(std::string_view text) { return json::Parse(text).value(); }

// What a message says, as JSON without its place; "none" when the event is no message.
std::string Said(const std::string& type, std::string_view content) {
  // Id, sender and time are the same for all cases, so they are checked here once and then removed
  // from the result. The time is in milliseconds: the last 500 become the half second in
  // 22:13:20.5.
  const std::optional<Message> message = ReadMessage(
      {.type = type, .sender = "@anna:x.org", .id = "$1", .at = 1'700'000'000'500, .content = Parse(content)});
  if (!message) return "none";
  EXPECT_EQ(message->id + message->sender, "$1@anna:x.org");
  EXPECT_EQ(Rfc3339(message->at), "2023-11-14T22:13:20.5Z");
  // Fields that are empty or zero do not show up in this JSON. A case therefore also proves that
  // nothing else was set: a size of "viel" reads as 0 and is missing from the expected text.
  json::Object said = *json::ToValue(*message).Object();
  for (const std::string_view key : {"id", "chat", "sender", "at"}) said.Remove(key);
  return json::Write(json::Value(said));
}

struct Case {
  std::string_view content;
  std::string_view said;
};

// The image cases differ only in the body: equal to the file name it gives no caption, "Schau mal"
// gives one. Durations come in as milliseconds and go out as nanoseconds, 4200 as 4200000000. The
// failed media has an address on its outer notice, which must not appear as media.
TEST(MatrixMessage, SaysWhatAnEventBrings) {
  constexpr Case kCases[] = {
      {R"({"msgtype": "m.text", "body": "Um 8?"})", R"({"kind": "text", "text": "Um 8?"})"},
      {R"({"msgtype": "m.notice", "body": "Um 8?"})", R"({"kind": "text", "text": "Um 8?"})"},
      {R"({"msgtype": "m.emote", "body": "winkt"})", R"({"kind": "text", "text": "winkt"})"},
      {R"({"msgtype": "org.example.poll", "body": "Wer kommt?"})", R"({"kind": "text", "text": "Wer kommt?"})"},
      {R"({"msgtype": "m.image", "body": "a.jpg", "filename": "a.jpg", "url": "mxc://x/1"})",
       R"({"kind": "image", "filename": "a.jpg", "media": "mxc://x/1"})"},
      {R"({"msgtype": "m.image", "body": "Schau mal", "filename": "a.jpg", "url": "mxc://x/1"})",
       R"({"kind": "image", "caption": "Schau mal", "filename": "a.jpg", "media": "mxc://x/1"})"},
      {R"({"msgtype": "m.video", "body": "a.mp4", "file": {"url": "mxc://x/2", "iv": "…"}})",
       R"({"kind": "video", "filename": "a.mp4", "media": "mxc://x/2"})"},
      {R"({"msgtype": "m.audio", "body": "Lied", "info": {"duration": 4200}})",
       R"({"kind": "audio", "filename": "Lied", "duration": 4200000000})"},
      {R"({"msgtype": "m.audio", "body": "a.ogg", "info": {"duration": 0}, "org.matrix.msc3245.voice": {},
           "org.matrix.msc1767.audio": {"duration": 4200.0}})",
       R"({"kind": "voice", "filename": "a.ogg", "duration": 4200000000})"},
      {R"({"msgtype": "m.file", "body": "a.txt", "info": {"mimetype": "text/plain; charset=utf-8", "size": 7}})",
       R"({"kind": "document", "filename": "a.txt", "mime": "text/plain; charset=utf-8", "size": 7})"},
      {R"({"msgtype": "m.file", "body": "a.png", "info": {"mimetype": "image/png", "size": "viel"}})",
       R"({"kind": "file", "filename": "a.png", "mime": "image/png"})"},
      {R"({"msgtype": "m.location", "body": "Hier bin ich", "geo_uri": "geo:1,2"})", R"({"kind": "location"})"},
      {R"({"msgtype": "m.notice", "body": "Failed to bridge media", "url": "mxc://x/3", "fi.mau.whatsapp.failed_media":
           {"content": {"msgtype": "m.image", "body": "a.jpg", "info": {"mimetype": "image/jpeg"}}}})",
       R"({"kind": "image", "filename": "a.jpg", "mime": "image/jpeg", "unavailable": true})"},
      {R"({"msgtype": "m.text", "body": "Ja", "m.relates_to":
           {"rel_type": "m.thread", "event_id": "$t", "m.in_reply_to": {"event_id": "$r"}}})",
       R"({"kind": "text", "text": "Ja", "thread": "$t", "reply_to": "$r"})"},
      {R"({"msgtype": "m.text", "body": " \n"})", "none"},
      {R"({"msgtype": "org.example.poll"})", "none"},
      {R"({"msgtype": "m.text", "body": "* Um 8", "m.relates_to": {"rel_type": "m.replace", "event_id": "$0"}})",
       "none"},
      {R"({})", "none"},
      {R"(["m.text"])", "none"},
  };
  for (const auto& [content, said] : kCases) {
    // The expected text is parsed and written again, so that spaces and the order of keys in the
    // table do not matter. "none" is no JSON and must go round the parser.
    const std::string expected = said == "none" ? "none" : json::Write(Parse(said));
    EXPECT_EQ(Said("m.room.message", content), expected) << content;
  }
  // Stickers have no message type; their body is dropped, as it only describes the picture.
  EXPECT_EQ(Said("m.sticker", R"({"body": "Katze", "url": "mxc://x/4"})"), R"({"kind":"sticker","media":"mxc://x/4"})");
  EXPECT_EQ(Said("m.sticker", "{}"), "none");
  // The content would pass for a message, so it is the event's type alone that rules this out.
  EXPECT_EQ(Said("m.reaction", R"({"msgtype": "m.text", "body": "Hallo"})"), "none");

  // Nobody wants to hear a stranger's book.
  const json::Object book = {{"msgtype", "m.text"}, {"body", std::string(60'000, 'x')}};
  // Of 60000 characters about 4000 may stay; the bound leaves room for the JSON around them.
  EXPECT_LT(Said("m.room.message", json::Write(book)).size(), 5000);
}

// What an answer quotes is left out; what somebody wrote never is.
TEST(MatrixMessage, LeavesOutQuotationsOfAnswersAlone) {
  // Bodies and texts are written as they stand inside a JSON string: "\\n" here is a backslash and
  // an n, which the JSON parser turns into a line break. The second case shows that a ">" line
  // after the answer's own words stays, the last that a bare quotation leaves no message.
  constexpr struct {
    bool is_answer;
    std::string_view body;
    std::string_view text;
  } kCases[] = {
      {true, "> <@a:x> Wann?\\n> Und wo?\\n\\nUm 8", "Um 8"},
      {true, "> * <@a:x> fragt\\n\\nUm 8\\n\\n> Um 9", "Um 8\\n\\n> Um 9"},
      {true, "> 5 Leute kommen", "> 5 Leute kommen"},
      {false, "> <@a:x> Wann?\\n\\nUm 8", "> <@a:x> Wann?\\n\\nUm 8"},
      {false, "> 5 Leute kommen", "> 5 Leute kommen"},
      {true, "> <@a:x> Wann?", "none"},
  };
  for (const auto& [is_answer, body, text] : kCases) {
    // Only the reply relation differs between the cases with and without is_answer; the same body
    // must then be cut or left whole.
    const std::string relation = is_answer ? R"(, "m.relates_to": {"m.in_reply_to": {"event_id": "$0"}})" : "";
    // Doubled braces stand for single ones in the format; the second placeholder takes the
    // relation with its leading comma, or nothing.
    const std::string content = Format(R"({{"msgtype": "m.text", "body": "{}"{}}})", body, relation);
    const std::string said = Said("m.room.message", content);
    const std::string read = said == "none" ? said : Parse(said)["text"].TextOrEmpty();
    // Parsing the expected text as a JSON string resolves its escapes in the same way as those of
    // the body.
    EXPECT_EQ(read, text == "none" ? "none" : Parse(Format("\"{}\"", text)).TextOrEmpty()) << content;
  }
}

TEST(MatrixMessage, IsWrittenAsOthersReadIt) {
  // An empty "m.mentions" is part of every text message that is written, also when it mentions
  // nobody.
  constexpr std::string_view kPlain = R"({"msgtype": "m.text", "body": "Ja", "m.mentions": {}})";
  const auto written = [](Outgoing outgoing) {
    const Written event = Write(outgoing);
    return event.type + " " + json::Write(event.content);
  };
  // Keys are written in alphabetical order, whatever the order in which Write sets them; the
  // literals below depend on that.
  EXPECT_EQ(written({.text = "Ja"}), "m.room.message " + json::Write(Parse(kPlain)));
  EXPECT_EQ(written({.text = "Ja", .reply_to = "$1"}),
            R"(m.room.message {"body":"Ja","m.mentions":{},"m.relates_to":{"m.in_reply_to":{"event_id":"$1"}},)"
            R"("msgtype":"m.text"})");
  EXPECT_EQ(written({.text = "Ja", .reply_to = "$1", .thread = "$0"}),
            R"(m.room.message {"body":"Ja","m.mentions":{},"m.relates_to":{"event_id":"$0","is_falling_back":true,)"
            R"("m.in_reply_to":{"event_id":"$1"},"rel_type":"m.thread"},"msgtype":"m.text"})");
  // The reaction names its target in "event_id" of the relation, and not as an answer under
  // "m.in_reply_to".
  EXPECT_EQ(written({.emoji = "👍", .reply_to = "$1"}),
            R"(m.reaction {"m.relates_to":{"event_id":"$1","key":"👍","rel_type":"m.annotation"}})");
}

}  // namespace
}  // namespace kesp::messaging::matrix
