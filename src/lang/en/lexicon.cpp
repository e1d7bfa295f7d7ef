/*
 * Builds the English word lists for the fast path as a single fastpath::Lexicon value. The only
 * work done is by Joined, which puts the words written here together with shared constants from
 * the included headers, such as kCommandVerbs or kWeekdays. Some constants feed more than one
 * list: kFate goes into cancelled, text_leads and fate, and kWeekdayAdverbs into day_words and
 * recurrence. A word added to such a constant therefore changes each of those lists, while a word
 * added in the braces changes just one.
 */
#include "lang/en/fast_path_parts.h"
#include "lang/en/words.h"

namespace kesp::lang::en {

using fastpath::Joined;
using fastpath::Words;

// clang-format off
fastpath::Lexicon Lexicon() {
  // The lists aren't disjoint; a word's role depends on which list is consulted. "delete" is in
  // imperatives, delete_verbs and text_leads, and "when" is both a question word and a condition,
  // so removing a word from one list leaves its other roles in place. Entries are lower case with
  // straight apostrophes, and "a.m" and "p.m" carry no closing dot; new entries should keep to
  // that form. The members either, pause, clause_lead and hour_lead hold one word instead of a
  // list. Members must stay in the order in which fastpath::Lexicon declares them.
  return {
      .corrections = Joined(Words{"erm", "er", "oops", "nevermind"}, kCorrections),
      .correction_phrases = Joined(Words{"wait no", "make that", "not for"}, kCorrectionPhrases),
      .hedges = {"maybe", "perhaps", "probably", "possibly", "might", "guess", "somehow", "whatever"},
      .hedge_phrases = {"i think", "not sure", "kind of", "sort of", "or something"},
      .negations = {"not", "don't", "never", "no", "doesn't", "didn't", "won't", "can't", "nothing"},
      .courtesies = {"please", "just"},
      .question_words = {"what", "what's", "when", "where", "who", "whom", "whose", "which", "why", "how"},
      .question_verbs = {"do", "does", "did", "is", "are", "am", "was", "were", "have", "has", "had", "can", "could",
                         "will", "would", "should", "shall", "may", "isn't", "aren't", "don't"},
      .imperatives = Joined(Words{"write", "buy", "get", "send", "order", "book", "schedule", "note", "check", "pay",
                                  "email", "bring", "pick", "fix", "clean", "cancel", "delete", "plan", "create",
                                  "move", "message", "reply", "invite", "remove", "ping", "start", "wake", "forward",
                                  "reschedule"}, kCommandVerbs),
      .intent_words = {"todo", "todos", "task", "meeting", "appointment", "idea", "note", "reminder", "message",
                       "remind"},
      .conjunctions = {"and", "then", "also", "afterwards", "plus"},
      .either = "or",
      .pause = "wait",
      .conditions = {"if", "once", "whenever", "unless", "when"},
      .calculations = {"how much", "how many", "calculate", "what is the total"},
      .delete_verbs = {"delete", "remove", "erase", "clear", "wipe"},
      .cancelled = Joined(Words{"cancelled", "canceled", "postponed", "rescheduled", "moved", "confirmed", "off",
                                "cancel", "postpone", "reschedule", "accept", "decline", "confirm", "won't", "didn't",
                                "starts", "went", "ran", "looks", "sounds", "seems", "works", "missed", "forgot",
                                "forgotten", "deleted", "instead"}, kFate),
      .event_words = {"meeting", "appointment", "event", "new"},
      .being = {"be"},
      .day_words = Joined(Words{"today", "tomorrow", "tonight", "yesterday"}, kWeekdays, kWeekdayAdverbs),
      .clock_words = {"at", "noon", "midnight"},
      .time_words = {"now", "again", "too", "immediately", "soon", "later", "before", "after", "until", "till",
                     "every", "morning", "afternoon", "evening",
                     "seconds", "minute", "minutes", "hour", "hours"},
      .numbers = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven", "twelve"},
      .hour_words = {"o'clock", "am", "pm", "a.m", "p.m"},
      .up_to = {"to", "until", "till", "through"},
      .dangling_ends = {"at", "on", "by", "for", "with", "to", "from", "the", "a", "an", "and", "or", "that", "of",
                        "in", "about"},
      .recurrence = Joined(Words{"daily", "weekly", "monthly", "yearly", "hourly", "every", "each", "always",
                                 "weekdays", "biweekly", "fortnightly"},
                           kWeekdayAdverbs),
      .max_words = 40,

      .text_leads = Joined(Words{"not", "that", "to", "about", "with", "by", "via", "from", "for", "saying", "asking",
                                 "wishing", "telling", "letting", "reminding", "inviting", "thanking", "reading",
                                 "congratulating", "regarding", "instead", "and", "or", "but", "because", "before",
                                 "after", "as", "please", "quickly", "email", "mail", "message", "text", "delete",
                                 "undo", "draft", "didn't"}, kFate),
      .handling = {"sent", "unsent", "delivered"},
      .fate = Joined(Words{"didn't", "went", "takes", "seems", "sounds", "moved", "postponed", "rescheduled"}, kFate),
      .finished = {"done", "completed", "finished", "solved", "lost"},
      .open_times = {"before", "after", "seconds", "minute", "minutes", "hour", "hours", "weeks", "months",
                     "days", "hourly", "twice", "mornings", "evenings"},
      .no_item = {"i", "i'd", "i'm", "you", "he", "she", "it", "it's", "we", "they", "there", "there's", "that",
                  "everything", "anything", "need", "needs", "want", "wants", "goes", "belongs", "look", "go", "see",
                  "read"},

      .title_leading = {"the", "a", "an", "to"},
      .reminder_leading = {"to", "about", "that", "of", "please", "again", "also"},
      .clause_lead = "that",
      .speakers = {"i", "i'm", "i've", "i'll", "we", "we're", "we've", "we'll"},
      .no_content = {"add", "create", "save", "note", "write", "jot", "down", "please", "this", "that", "it",
                     "something", "everything",
                     "my", "todo", "list"},

      .noun_times = {"a", "an", "the", "daily", "weekly", "biweekly", "fortnightly", "monthly", "yearly", "hourly",
                     "christmas", "xmas", "easter", "thanksgiving", "halloween", "juneteenth", "new", "nye", "black",
                     "valentine's", "valentines", "mother's", "mothers", "father's", "fathers", "president's",
                     "presidents", "veterans", "columbus", "indigenous", "independence", "labor", "memorial", "martin",
                     "mlk", "washington's"},
      .noun_days = {"today's", "tonight's", "tomorrow's", "monday's", "tuesday's", "wednesday's", "thursday's",
                    "friday's", "saturday's", "sunday's"},
      .time_leads = {"for", "please"},
      .time_fillers = {"for", "right", "away", "planned", "scheduled", "else", "coming", "up", "going", "on", "left",
                       "now", "in", "my", "calendar"},
      .hour_lead = "at",

      .polite_prefixes = {"please", "can you", "could you", "would you", "will you", "can you please",
                          "could you please", "would you please", "hey kesp", "ok kesp", "i want you to",
                          "i'd like you to", "just"},
      .trailing_fillers = {"please", "thanks", "thank you"},
      .greetings = {"hello", "hey", "hi", "kesp", "good morning", "good afternoon", "good evening", "good night"},
  };
}
// clang-format on

}  // namespace kesp::lang::en
