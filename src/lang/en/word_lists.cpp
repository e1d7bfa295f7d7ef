/*
 * Gathers the English vocabulary in one table that maps a key to a list of phrases. Some lists
 * hold sentences that kesp says itself, written as they are spoken; the lists that an utterance is
 * held against are in lower case. The part of a key before the colon groups lists that belong
 * together, and the part behind it tells their role. Code reaches the table through one accessor
 * and picks lists by key, so a key is a contract with its readers, while the phrases under it can
 * grow freely within the rules noted beside them.
 */
#include "lang/en/speech.h"

namespace kesp::lang::en {

// clang-format off
const speech::WordMap& WordLists() {
  // Built once, on the first call, and kept until the program ends; the language makes that first
  // call safe from several threads. The same word may stand in several lists with a different
  // effect in each: "okay" is a filler, a greeting, a lead before thanks and no thing for a list,
  // so a change in one place does not reach the others. The name "kesp" stands in "courtesy:lead",
  // "greeting" and "self:answer", and the name offered in "agent:offer" is also in
  // "verify:delegate_word"; a new name has to go into all of its places.
  static const speech::WordMap kLists = {
      // Spoken as they stand.
      {"cannot:answer", {"I can't answer that."}},
      {"cannot:answer_now", {"I can't answer that right now."}},
      {"cannot:offer", {"But I can tell you your calendar, to-dos and reminders, switch devices or take a note."}},
      {"agent:offer", {"I can't answer that myself. Should I ask Zededa?"}},
      {"agent:none", {"I can't answer that myself."}},
      {"provider:credit", {"The credit at the model provider is used up."}},
      {"provider:auth", {"The model provider rejects the key."}},
      {"provider:rate_limited", {"The model provider is throttling, too many requests."}},
      {"courtesy:reply", {"You're welcome."}},

      // What is no command at all: thanks, and what a recogniser makes of sounds and silence.
      {"courtesy", {"thanks", "thank you", "thanks a lot", "thank you very much", "thanks so much", "many thanks",
                    "thank you so much", "thanks a bunch", "cheers", "thx", "ty", "that's all", "that's it", "that is all",
                    "that was all", "that'll be all", "that will be all"}},
      {"courtesy:lead", {"ok", "okay", "great", "good", "perfect", "cool", "nice", "awesome", "alright", "yes", "oh",
                         "for now", "for today", "kesp"}},
      {"noise:filler", {"hm", "hmm", "mhm", "mm", "uh", "um", "uhm", "er", "erm", "ah", "oh", "okay", "ok", "yes",
                        "yeah", "yep", "no", "nope", "well", "so", "right", "alright"}},
      {"noise:sound", {"cough", "coughs", "coughing", "laugh", "laughs", "laughter", "sigh", "sighs", "music",
                       "applause", "silence", "noise", "inaudible", "blank_audio", "breathing", "sneeze", "sneezes",
                       "clapping", "speaking"}},
      {"noise:hallucination", {"thanks for watching", "thank you for watching", "thank you so much for watching",
                               "subtitles by the amara org community", "please subscribe", "like and subscribe",
                               "subtitles by …", "transcribed by …", "you", "bye", "amara org"}},
      {"fragment:conjunction", {"and", "or", "but"}},

      // What people say or call out to each other is no thing for a list: "And homework", "No, the cat!"
      {"thing:none", {"i", "you", "he", "she", "it", "we", "they", "me", "him", "her", "us", "them", "that", "this",
                      "what", "who", "how", "where", "when", "why", "not", "no", "nothing", "none", "is", "isn't",
                      "are", "was", "were", "have", "has", "do", "does", "did", "don't", "must", "should", "will",
                      "would", "can", "could", "let", "let's", "go", "come", "get", "now", "then", "so", "on", "off",
                      "here", "there", "wait", "later", "wrong", "right", "stop", "never", "honey", "darling", "mom",
                      "mum", "dad", "guys", "kids", "man", "god", "thanks", "help", "okay", "sorry", "please", "again",
                      "done", "enough", "bye", "stupid", "silly", "nonsense", "good", "bad", "fine", "great", "yes",
                      "yeah"}},
      {"thing:called_out", {"the …", "my …", "your …", "his …", "her …", "their …", "* the …", "* your …", "* my …",
                            "too *", "just …", "daddy", "mummy", "mommy", "grandma", "grandpa", "granny", "nan", "baby",
                            "babe", "dear", "love", "sweetheart", "sweetie", "mate", "buddy", "boys", "girls",
                            "everyone", "everybody", "school", "bed", "bedtime", "bath time", "story time", "homework",
                            "shoes on", "breakfast", "lunch", "dinner", "supper", "tv", "telly", "music", "lights out",
                            "action", "cut", "quick", "quickly", "hurry", "hurry up", "quiet", "silence", "peace",
                            "really", "seriously", "honestly", "exactly", "maybe", "probably", "definitely", "both",
                            "all", "more", "less", "upstairs", "downstairs", "outside", "inside", "home", "work",
                            "out of …", "* minutes", "* more minutes", "* seconds", "* hours", "* times", "* people",
                            "* more", "* bottles", "* packs", "* packets", "* boxes", "* bags", "* cans", "* tins"}},

      // What is said back, and who is asked for.
      {"greeting:back", {"good morning", "good afternoon", "good evening", "good night", "hello", "hi", "goodbye",
                         "bye", "see you later", "see you"}},
      {"question:self", {"who are you", "what are you", "what's your name", "what is your name"}},
      {"self:answer", {"I'm kesp. Ask me what I can do."}},

      // How a sentence begins tells what it is.
      {"greeting", {"hey", "hi", "hello", "ok", "okay", "kesp", "thanks", "so", "yes", "well", "um", "uh",
                    "good morning", "good afternoon", "good evening"}},
      {"question", {"what", "what's", "whats", "when", "where", "where's", "who", "who's", "whom", "whose", "which",
                    "why", "how", "how's"}},
      {"verb_first", {"do", "does", "did", "is", "are", "am", "was", "were", "have", "has", "had", "can", "could",
                      "will", "would", "should", "shall", "may", "might", "must", "isn't", "aren't", "don't", "doesn't",
                      "didn't", "can't", "won't"}},
      // With these a question goes on with one of the subjects, and a note without: "Had a great idea".
      {"verb_first:note", {"do", "did", "am", "have", "had", "must", "don't", "didn't", "can't", "won't"}},
      {"verb_first:subject", {"i", "you", "he", "she", "it", "we", "they", "there", "anyone", "anybody", "someone",
                              "somebody"}},
      {"request", {"tell", "explain", "describe", "give", "name", "define", "translate", "search", "show", "guess",
                   "recommend", "suggest", "calculate", "convert", "help me", "help us", "read me",
                   "read us", "sing", "ask me", "ask us", "make up a", "make me a", "make me an", "make me laugh",
                   "make a joke", "write me a", "write me an", "write a poem", "write a story", "flip a coin",
                   "toss a coin", "roll a dice", "roll the dice", "count to", "play a game", "let's play"}},
      {"question:opener", {"do you know", "can you tell me", "could you tell me", "tell me", "explain to me",
                           "any idea", "i wonder", "do you happen to know"}},
      {"question:polite", {"can", "could", "would", "will", "wanna"}},

      // What "#" stands for, beside digits.
      {"number", {"zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven",
                  "twelve", "thirteen", "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen", "twenty",
                  "thirty", "forty", "fifty", "sixty", "seventy", "eighty", "ninety", "hundred", "thousand", "twenty-*",
                  "thirty-*", "forty-*", "fifty-*", "sixty-*", "seventy-*", "eighty-*", "ninety-*"}},

      // Captures. Words of "command" alone say nothing: they are no title, and nobody misses them. So none of them is a
      // thing that people put on their lists, or a verb of what is to be done. A capture may begin behind them ("Please
      // add a new idea …"), so "the" is missing ("The idea was good").
      {"capture:idea.create", {"idea", "new idea"}},
      {"capture:todo.create", {"to-do", "todo", "to-dos", "todos", "task", "new task"}},
      {"capture:note.create", {"note", "note to self", "make a note", "remember", "write down", "jot down"}},
      {"command", {"idea", "ideas", "to-do", "todo", "to-dos", "todos", "task", "tasks", "note", "notes", "remember",
                   "write", "down", "jot", "make", "add", "create", "new", "a", "an", "please", "for", "me", "myself",
                   "to", "self", "quick", "here", "is", "and", "i", "have", "got", "today", "tomorrow", "later", "next",
                   "week", "ok", "okay", "so", "this", "remind", "reminder", "another"}},
      {"title:lead", {"i need to", "i have to", "i've got to", "i've gotta", "i gotta", "i must", "i should",
                      "don't let me forget to"}},

      // The whole utterance: taken back, put right, or in doubt.
      {"verify:polite", {"can you", "could you", "would you", "please"}},
      {"verify:negation", {"don't remind me", "do not remind me", "never remind me", "don't add", "do not add",
                           "don't create", "do not create", "don't make", "don't schedule", "do not schedule",
                           "don't remind", "do not remind", "don't put", "no to-do", "no reminder", "no meeting",
                           "never mind"}},
      {"verify:cancel_end", {"forget it", "never mind", "cancel that", "scrap that", "forget that", "skip it",
                             "nevermind"}},
      {"verify:correction", {"no wait", "i mean", "scratch that", "correction", "actually", "no,", "nope", "or rather",
                             "make that"}},
      // Between a correction and the name that is right.
      {"verify:correction_skip", {"for", "to", "no", "wait", "i", "mean", "meant", "actually", "make", "that", "or",
                                  "rather", "it", "instead", "better", "let's", "say", "tell", "text", "ask", "send"}},
      {"verify:hedge", {"maybe", "perhaps", "probably", "possibly", "i think", "i guess", "i suppose", "not sure",
                        "or something", "might", "kind of", "sort of"}},
      {"verify:delete_verb", {"delete", "remove", "erase", "clear", "wipe"}},

      // What must be said for a command to be believed. A missing word makes kesp doubt what was plainly said.
      {"verify:call_verb", {"call", "phone", "dial", "ring", "give * a call", "give * a ring", "get * on the phone",
                            "get * * on the phone", "speak to", "talk to"}},
      {"verify:coder_word", {"coding", "code", "programming", "dev server", "development server", "session*", "project",
                             "repo", "coding agent*", "coder", "claude", "codex"}},
      {"verify:coder_question", {"is", "does", "what", "what's", "how", "has", "are", "who"}},
      {"verify:delegate_word", {"zededa", "research", "find out", "look up", "compare", "figure out", "take care of",
                                "order me", "book me", "order", "look into", "find me", "book us", "call me a",
                                "reserve"}},
      {"verify:device_word", {"*light", "*lights", "*lamp", "*lamps", "on", "off", "dim", "dimmer", "brighter",
                              "darker", "# percent", "#%", "scene", "*mode", "turn", "switch", "*plug", "*heating",
                              "*thermostat", "*blinds", "*fan", "*tv", "warm", "temperature", "humidity", "*window",
                              "*windows", "*door", "*doors", "*gate", "*gates", "open", "closed", "*shades",
                              "*shutters", "*garage", "set", "hot", "cold", "warmer", "colder", "humid", "degrees",
                              "shut", "white", "red", "green", "blue", "yellow", "orange", "purple", "pink", "dark",
                              "bright", "*machine", "*washer", "*dryer", "oven", "stove", "radio", "quieter", "louder",
                              "volume", "freezing", "anybody", "anyone", "power", "heat", "*heater", "*vacuum", "*curtain", "*curtains", "*sprinkler", "*sprinklers", "projector"}},
      {"verify:feedback_word", {"wrong", "incorrect", "not right", "not what i meant", "i meant", "improve*", "mistake",
                                "feedback", "well done", "good job", "nonsense", "not what i said", "misunderstood",
                                "not the *"}},
      // Who needs something, and sees to no other list, means the shopping list.
      {"verify:list_word", {"list", "*list", "shopping list", "to the list", "add", "need", "needs", "out of",
                            "run out", "ran out", "running low", "low on", "no more", "no * left", "no * * left",
                            "almost gone", "all gone"}},
      {"verify:message_verb", {"text", "tell", "send", "message", "email", "e-mail", "mail", "ask", "write", "ping",
                               "notify", "let", "inform", "dm", "whatsapp", "reply", "respond", "answer"}},
      {"verify:news", {"news", "headline*", "stories", "new", "happened", "happening", "going on", "search*", "google*",
                       "internet", "web", "online", "look up"}},
      {"verify:personal_messages", {"my", "unread", "do i have", "messages", "message", "texts", "chat", "chats",
                                    "whatsapp", "telegram", "signal", "sms", "sent", "wrote"}},
      {"verify:world_news", {"news", "headline*", "world", "business", "politics", "happened"}},
      {"verify:todo_query", {"to-do", "todo", "to-dos", "todos", "task", "tasks", "open", "pending", "to do", "due",
                             "do i have to", "should i do", "left", "plate"}},

      // Messages: to whom, on which way, and where the text begins.
      {"verify:reported", {"that", "whether", "if"}},
      // These open what somebody is asked: "Ask Mom when she's coming".
      {"verify:asked", {"how", "how long", "how much", "what", "what time", "when", "where", "who", "why"}},
      {"verify:send_verb", {"send", "forward", "share"}},
      // "Send me …" wants something from kesp; it is no message to oneself.
      {"verify:ask_self", {"tell", "ask", "write", "text", "send"}},
      {"verify:self", {"me", "myself", "i"}},
      {"verify:possessive", {"my", "our"}},
      // Beside the recipient, and no part of the text.
      {"verify:recipient_skip", {"to", "quickly", "please", "real", "quick", "directly", "right", "now", "know"}},
      // No recipient begins so: "Send the report", "Email from Anna".
      {"verify:recipient_stop", {"that", "if", "whether", "what", "how", "when", "where", "why", "something", "the",
                                 "a", "an", "by", "via", "on", "about", "i", "we", "he", "she", "it", "they", "you",
                                 "is", "are", "and", "this", "these", "from"}},
      {"verify:channel", {"by email", "by e-mail", "by mail", "via email", "an email", "an e-mail", "by text", "a text",
                          "by sms", "via sms", "on whatsapp", "via whatsapp", "on telegram", "via telegram",
                          "on signal", "via signal"}},
      {"verify:note_particle", {"down"}},
      {"verify:recipient_pronoun", {"him"}},
      {"verify:calc_request", {"how much", "how many", "what's the total", "what is the total"}},
      {"verify:free_wording", {"something nice", "something kind", "something encouraging", "something friendly",
                               "something polite", "something sweet", "something supportive", "a nice note",
                               "a few kind words", "a kind word", "an apology"}},
      {"verify:doc_noun", {"quote", "quotes", "proposal", "invoice", "invoices", "contract", "file", "files", "pdf",
                           "document", "documents", "photo", "photos", "picture", "pictures", "slides", "deck",
                           "spreadsheet", "report", "receipt", "estimate", "plan", "plans", "drawing", "screenshot"}},

      // What a message is about. The more of it, the sooner kesp reads the message back before it leaves.
      {"feature:price", {"# dollar*", "# bucks", "# cents", "$#", "$ #", "# usd", "# euro*", "# €", "€#", "# percent",
                         "#%", "*price", "*prices", "cost*", "discount", "rate", "fee", "fees", "hourly", "deposit",
                         "amount"}},
      {"feature:commitment", {"i promise", "we promise", "promised", "guarantee*", "confirm*", "we will deliver",
                              "will be ready", "will be done", "you'll get", "you will get", "you'll have", "by monday",
                              "by tuesday", "by wednesday", "by thursday", "by friday", "by saturday", "by sunday",
                              "by tomorrow", "by tonight", "by the end*", "by end of", "by eod", "by #*", "by next*",
                              "no later than", "comes friday", "comes monday", "commit*", "binding"}},
      {"feature:agreement", {"works for me", "agreed", "deal", "is fine", "sounds good", "we accept", "accepted",
                             "ok with"}},
      {"feature:cancellation", {"cancel*", "call off", "called off", "won't make it", "can't make it", "postpone*",
                                "not coming"}},
      {"feature:complaint", {"unacceptable", "outrageous", "complain*", "disappointed", "ridiculous", "rip-off",
                             "rip off", "not acceptable", "terrible", "a joke", "shameful"}},
      {"feature:emotion", {"angry", "furious", "pissed", "annoyed", "fed up", "outrageous", "frustrat*", "idiot*",
                           "stupid", "moron", "jerk", "damn*", "hate", "sick of", "awful"}},
      {"feature:legal", {"terminat*", "lawyer", "attorney", "legal*", "lawsuit", "sue", "suing", "liabilit*", "breach",
                         "notice of", "court", "collection agency", "penalty"}},
      {"feature:confidential", {"*password", "*passwords", "passcode", "pin", "iban", "credit card", "card number",
                                "social security", "ssn", "login*", "credentials", "account number", "routing number",
                                "secret"}},
      {"feature:attachment", {"attach*", "attachment", "enclosed", "as a pdf", "as pdf"}},
      {"feature:time_critical", {"now", "right away", "immediately", "in # minutes", "on my way", "running late",
                                 "stuck in traffic", "almost there", "be there in"}},

      // Appointments.
      {"verify:event_word", {"*meeting", "*meetings", "appointment", "video call", "conference call", "zoom call",
                             "team call", "lunch", "dinner", "breakfast", "brunch", "conference", "workshop", "session",
                             "interview", "standup", "stand-up", "*party", "trip", "flight", "seminar", "presentation",
                             "vacation", "event", "class", "training", "1:1", "one-on-one"}},
      // What may stand before the name of an event that is to be changed.
      {"verify:event_verb", {"move", "push", "reschedule", "cancel", "call off", "delete", "remove", "drop", "clear",
                             "erase", "shift", "postpone"}},
      {"verify:move_to", {"to"}},
      {"verify:when", {"when", "what time", "what day", "which day"}},
      {"verify:invite", {"invite*", "invitation"}},
      {"verify:companion", {"with"}},
      // They name no event in particular: what else was said of one must be found in the calendar.
      {"calendar:generic", {"the", "a", "an", "my", "our", "your", "with", "at", "on", "in", "for", "about", "of",
                            "from", "to", "meeting", "meetings", "appointment", "appointments", "event", "events",
                            "call", "calendar", "entry", "next", "upcoming", "today's", "tomorrow's", "please", "now",
                            "again", "and", "that", "this", "mr", "mrs", "ms", "doctor", "dr"}},

      // Titles and times.
      {"verify:title_lead", {"to", "that"}},
      // Verbs with which one to-do begins, and the next.
      {"verify:imperative", {"buy", "call", "send", "write", "check", "order", "book", "pay", "fix", "clean", "get",
                             "bring", "email", "text", "ask", "tell", "schedule", "prepare", "finish", "review",
                             "update", "cancel", "pick", "drop", "print", "sign", "file", "submit", "renew", "return",
                             "wash", "water", "feed", "take", "make", "plan", "add", "put", "set", "move", "cook",
                             "bake", "pack", "change", "replace"}},
      {"verify:vague_verb", {"let", "have", "do", "handle", "take", "care", "of", "should", "deal", "with"}},
      {"verify:reference_text", {"that", "it", "this", "the details", "about it", "everything"}},
      {"verify:todo_noun", {"to-do", "todo", "to-dos", "todos", "task", "tasks", "to-do list", "todo list"}},
      {"verify:reminder_word", {"remind", "reminder", "alarm", "wake"}},
      {"verify:priority", {"urgent", "important", "asap"}},
      // "Bring the car tomorrow back": what the time parts from its verb.
      {"verify:particle", {"back", "up", "out", "off", "over", "down"}},
      {"verify:time_preposition", {"by", "at", "on", "until", "for", "before", "from"}},
      {"verify:day", {"monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday", "tomorrow", "today",
                      "tonight", "next week"}},
      {"verify:clock", {"at #", "# am", "# pm", "#am", "#pm", "#:#", "# o'clock", "noon", "midnight", "all day"}},
      {"verify:allday", {"all day", "the whole day", "all-day"}},
      {"verify:deadline", {"by *", "until", "due", "eod", "end of day", "no later than", "deadline", "today still"}},
  };
  return kLists;
}
// clang-format on

}  // namespace kesp::lang::en
