/*
 * Builds finished "query.messages" actions out of chats made by hand and checks the whole answer
 * spoken for them, in German and in English. Text and Chat make the chats, ReadOut turns them into
 * the "groups" parameter, and ExpectSaid puts the action on a card and has both languages speak
 * it. The expected texts therefore pin down counts, the openings of chats, the single messages and
 * the closing question together. Every case builds an action of its own, so the order of the cases
 * doesn't matter.
 */
#include "lang/speech/speech_for_tests.h"
#include "messaging/chat.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using messaging::Group;
using messaging::Item;
using std::chrono::milliseconds;

// The kind is set along with the text; transcript and secrets stay empty, as a plain text needs
// neither.
Item Text(std::string name, std::string text) {
  return {.message = {.kind = "text", .text = std::move(text)}, .name = std::move(name)};
}

// Endpoint, `more` and `hidden` keep their defaults; a test that needs them sets them on the
// result.
Group Chat(std::string label, std::vector<Item> items) {
  return {.label = std::move(label), .items = std::move(items)};
}

// Params that are passed replace the default and are not merged with it: {{"offset", 5}} leaves
// the action without a scope. "groups" is set last, so it is there whatever the caller gave.
core::Action ReadOut(const std::vector<Group>& chats, Params params = {{"scope", "new"}}) {
  json::Array groups;
  for (const Group& chat : chats) groups.push_back(json::ToValue(chat));
  params.Set("groups", std::move(groups));
  return Done("query.messages", std::move(params));
}

// Of five chats three are read before the question whether to go on, but four are read in one go,
// so that a single chat is not held back. Offset 3 goes on with the fourth chat and doesn't repeat
// the counts. Offsets 5, just behind the last chat, and -1 say nothing.
TEST(Received, AFewChatsAtATime) {
  std::vector<Group> chats;
  // One message in each chat, from a sender with the chat's own name, so that the counts of
  // messages and chats agree.
  for (const std::string name : {"Eva", "Max", "Ida", "Ole", "Ute"}) chats.push_back(Chat(name, {Text(name, "Hi")}));
  const std::vector<Group> four(chats.begin(), chats.end() - 1);
  ExpectSaid({
      {ReadOut(chats), "5 neue Nachrichten in 5 Chats. Eva: „Hi“ Max: „Hi“ Ida: „Hi“ Soll ich weiterlesen?",
       "5 new messages in 5 chats. Eva: “Hi” Max: “Hi” Ida: “Hi” Shall I go on?"},
      {ReadOut(chats, {{"scope", "new"}, {"offset", 3}}), "Ole: „Hi“ Ute: „Hi“", "Ole: “Hi” Ute: “Hi”"},
      {ReadOut(chats, {{"offset", 5}}), "", ""},
      {ReadOut(chats, {{"offset", -1}}), "", ""},
      {ReadOut(chats, {{"ended", true}}), "Okay.", "Okay."},
      {ReadOut(four, {{"scope", "unread"}}),
       "4 ungelesene Nachrichten in 4 Chats. Eva: „Hi“ Max: „Hi“ Ida: „Hi“ Ole: „Hi“",
       "4 unread messages in 4 chats. Eva: “Hi” Max: “Hi” Ida: “Hi” Ole: “Hi”"},
  });
}

// The scope picks the adjective, and "recent" has none. An empty person counts as everybody,
// "mama" gets her name from the directory, and a group is named by "person_name" and spoken of
// with "in" where a person has "von".
TEST(Received, NothingThere) {
  ExpectSaid({
      {ReadOut({}), "Keine neuen Nachrichten.", "No new messages."},
      {ReadOut({}, {{"scope", "unread"}, {"person", ""}}), "Keine ungelesenen Nachrichten.", "No unread messages."},
      {ReadOut({}, {{"scope", "recent"}, {"person", "mama"}}), "Von Mama ist keine Nachricht da.",
       "There's no message from Mama."},
      {ReadOut({}, {{"scope", "new"}, {"person", "mama"}}), "Von Mama ist keine neue Nachricht da.",
       "There's no new message from Mama."},
      {ReadOut({}, {{"scope", "new"}, {"person", "group:chor"}, {"person_name", "Chor"}}),
       "In Chor ist keine neue Nachricht da.", "There's no new message in Chor."},
  });
}

// A single chat is read without the opening counts, as the family's case shows, though it holds
// two messages and an older one. Its first text loses the blanks and the line break around it, and
// a sender without a name becomes "Jemand" or "Someone".
TEST(Received, ChatsOfEveryKind) {
  Group family = Chat("Familie", {Text("Eva", " Wer kommt? \n"), Text("", "Ich")});
  family.endpoint = {.network = "whatsapp", .group = true};
  family.more = 1;
  Group encrypted = Chat("Eva", {Text("Eva", "unlesbar")});
  // Hidden messages are counted and announced, but the text of this chat must not turn up in the
  // answer. The 7 messages of the second case are 1 + 2 hidden here and 2 + 2 older in the next
  // chat.
  encrypted.hidden = 2;
  Group eva = Chat("Eva", {Text("Eva", "Eins"), Text("Eva", "Zwei")});
  eva.endpoint.network = "sms";
  eva.more = 2;
  ExpectSaid({
      {ReadOut({family}), "In Familie: Eva: „Wer kommt?“ Jemand: „Ich“ Und eine ältere.",
       "In Familie: Eva: “Wer kommt?” Someone: “Ich” And one older one."},
      {ReadOut({encrypted, eva}, {{"scope", "recent"}}),
       "7 Nachrichten in 2 Chats. Im verschlüsselten Chat mit Eva sind 2 ungelesene Nachrichten, die kann ich noch "
       "nicht lesen. Eva auf SMS: „Eins“ Eva: „Zwei“ Und 2 ältere.",
       "7 messages in 2 chats. The encrypted chat with Eva has 2 unread messages I can't read yet. Eva on SMS: “Eins” "
       "Eva: “Zwei” And 2 older ones."},
  });
}

TEST(Received, MessagesOfEveryKind) {
  // Transcript and secrets belong to the item around the message, hence the extra parameters. With
  // one message in one chat there are no counts before the sentence under test.
  const auto of = [](messaging::Message message, std::string transcript = "", std::vector<std::string> secrets = {}) {
    return ReadOut({Chat("Eva", {{.message = std::move(message),
                                  .name = "Eva",
                                  .transcript = std::move(transcript),
                                  .secrets = std::move(secrets)}})});
  };
  // A voice message is told by its transcript if it has one, else by its length: 2500 ms become 3
  // seconds, while 1400 ms are not worth a number. A caption wins over a file name. A reason that
  // is not known still gives a whole sentence, the general one about encrypted messages.
  ExpectSaid({
      {of({.kind = "text"}), "Eva hat eine Nachricht geschickt.", "Eva sent a message."},
      {of({.text = "Das Passwort ist […]"}, "", {"code", "password"}),
       "Eva: „Das Passwort ist …“ Die Nachricht enthält einen Code und ein Passwort, das lese ich nicht vor.",
       "Eva: “Das Passwort ist …” The message contains a code and a password, which I won't read out."},
      {of({.kind = "voice", .duration = milliseconds(9000)}, "Bin gleich da"),
       "Sprachnachricht von Eva: „Bin gleich da“", "Voice message from Eva: “Bin gleich da”"},
      {of({.kind = "voice", .duration = milliseconds(2500)}), "Eva hat eine Sprachnachricht geschickt, 3 Sekunden.",
       "Eva sent a voice message, 3 seconds."},
      {of({.kind = "voice", .duration = milliseconds(1400)}), "Eva hat eine Sprachnachricht geschickt.",
       "Eva sent a voice message."},
      {of({.kind = "image", .caption = "Unser Hund", .filename = "IMG_1.jpg"}),
       "Eva hat ein Bild geschickt: „Unser Hund“.", "Eva sent a photo: “Unser Hund”."},
      {of({.kind = "document", .filename = "Vertrag.pdf"}), "Eva hat ein Dokument geschickt: Vertrag.pdf.",
       "Eva sent a document: Vertrag.pdf."},
      {of({.kind = "document"}), "Eva hat ein Dokument geschickt.", "Eva sent a document."},
      {of({.kind = "file", .filename = "a.zip"}), "Eva hat eine Datei geschickt: a.zip.", "Eva sent a file: a.zip."},
      {of({.kind = "undecryptable", .undecryptable = "no_key"}),
       "Eva hat eine verschlüsselte Nachricht geschickt, den Schlüssel dafür habe ich noch nicht bekommen.",
       "Eva sent an encrypted message; I haven't received its key yet."},
      {of({.kind = "undecryptable", .undecryptable = "new reason"}),
       "Eva hat eine verschlüsselte Nachricht geschickt, die ich nicht lesen kann.",
       "Eva sent an encrypted message I can't read."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
