#include "lang/en/fast_path_parts.h"

namespace kesp::lang::en {

// clang-format off
fastpath::Lexicon Lexicon() {
  return {
      .corrections = {"no", "nope", "uh", "um", "umm", "erm", "er", "oops", "sorry", "actually", "correction",
                      "nevermind"},
      .correction_phrases = {"no wait", "wait no", "scratch that", "i mean", "make that", "not for", "or rather",
                             "or better", "forget it"},
      .hedges = {"maybe", "perhaps", "probably", "possibly", "might", "guess", "somehow", "whatever"},
      .hedge_phrases = {"i think", "not sure", "kind of", "sort of", "or something"},
      .negations = {"not", "don't", "never", "no", "doesn't", "didn't", "won't", "can't", "nothing"},
      .question_words = {"what", "what's", "when", "where", "who", "whom", "whose", "which", "why", "how"},
      .question_verbs = {"do", "does", "did", "is", "are", "am", "was", "were", "have", "has", "had", "can", "could",
                         "will", "would", "should", "shall", "may", "isn't", "aren't", "don't"},
      .imperatives = {"call", "text", "write", "tell", "ask", "buy", "get", "make", "send", "order", "add", "put",
                      "book", "schedule", "remind", "note", "check", "pay", "email", "bring", "pick", "fix", "clean",
                      "cancel", "delete", "plan", "create", "set", "move", "message", "reply", "invite", "remove",
                      "ping", "turn", "switch", "start", "wake", "forward", "reschedule"},
      .intent_words = {"todo", "todos", "task", "meeting", "appointment", "idea", "note", "reminder", "message",
                       "remind"},
      .conjunctions = {"and", "then", "also", "afterwards", "plus"},
      .conditions = {"if", "once", "whenever", "unless", "when"},
      .calculations = {"how much", "how many", "calculate", "what is the total"},
      .delete_verbs = {"delete", "remove", "erase", "clear", "wipe"},
      .cancelled = {"cancelled", "canceled", "postponed", "rescheduled", "moved", "off",
                    "cancel", "postpone", "reschedule", "accept", "decline", "confirm",
                    "is", "isn't", "won't", "starts"},
      .event_words = {"meeting", "appointment", "event", "new"},
      .being = {"be"},
      .day_words = {"monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday",
                    "mondays", "tuesdays", "wednesdays", "thursdays", "fridays", "saturdays", "sundays",
                    "today", "tomorrow", "tonight", "yesterday"},
      .clock_words = {"at", "noon", "midnight"},
      .time_words = {"now", "again", "too", "immediately", "soon", "later", "before", "after", "until", "till",
                     "every", "morning", "afternoon", "evening",
                     "seconds", "minute", "minutes", "hour", "hours"},
      .numbers = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven", "twelve"},
      .hour_words = {"o'clock", "am", "pm", "a.m", "p.m"},
      .dangling_ends = {"at", "on", "by", "for", "with", "to", "from", "the", "a", "an", "and", "or", "that", "of",
                        "in", "about"},
      .recurrence = {"daily", "weekly", "monthly", "yearly", "hourly", "every", "each", "weekdays",
                     "mondays", "tuesdays", "wednesdays", "thursdays", "fridays", "saturdays", "sundays"},
      .max_words = 40,

      .text_leads = {"not", "that", "to", "about", "with", "by", "via", "from", "saying", "asking", "wishing", "and",
                     "please", "email", "mail", "message", "text", "delete"},
      .finished = {"done", "completed", "finished"},
      .open_times = {"before", "after", "minutes", "hour", "hours", "twice"},

      .title_leading = {"the", "a", "an", "to"},
      .reminder_leading = {"to", "about", "that", "of", "please"},
      .no_content = {"add", "create", "save", "note", "write", "jot", "down", "please", "this", "that", "it",
                     "my", "todo", "list"},

      .noun_times = {"a", "an", "the", "daily", "weekly", "monthly", "yearly", "hourly",
                     "christmas", "xmas", "easter", "thanksgiving", "halloween", "juneteenth", "new", "nye", "black",
                     "valentine's", "valentines", "mother's", "mothers", "father's", "fathers", "president's",
                     "presidents", "veterans", "columbus", "indigenous", "independence", "labor", "memorial", "martin",
                     "mlk", "washington's"},
      .time_leads = {"for"},
      .time_fillers = {"for", "planned", "scheduled", "else", "coming", "up", "going", "on", "left", "now", "in", "my",
                       "calendar"},
      .hour_lead = "at",

      .polite_prefixes = {"please", "can you", "could you", "would you", "will you", "can you please",
                          "could you please", "would you please", "hey kesp", "ok kesp", "i want you to",
                          "i'd like you to"},
      .trailing_fillers = {"please", "thanks", "thank you"},
  };
}
// clang-format on

}  // namespace kesp::lang::en
