// What other rooms expect of each language's word lists.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <string>
#include <string_view>

#include "base/text.h"
#include "lang/speech/language.h"

namespace kesp::lang::speech {

using Keys = std::set<std::string_view>;

// clang-format off
inline const Keys kSpokenLists = {"agent:none", "agent:offer", "cannot:answer", "cannot:answer_now", "cannot:offer",
                                  "courtesy:reply", "provider:auth", "provider:credit", "provider:rate_limited",
                                  "self:answer"};

// Lists whose entries are compared with what the user said, while the spoken ones hold whole
// sentences. A key belongs in just one of the two sets, as that decides which form ExpectUsable
// demands. A new list has to be entered here or in the other set, or the check of the keys fails.
inline const Keys kSearchedLists = {
    "calendar:generic", "capture:idea.create", "capture:note.create", "capture:todo.create", "command", "courtesy",
    "courtesy:lead", "fragment:conjunction", "greeting", "greeting:back", "noise:filler",
    "noise:hallucination", "noise:sound", "number",
    "question", "question:opener", "question:polite", "question:self", "request", "thing:called_out", "thing:none",
    "title:lead", "verb_first", "verb_first:note", "verb_first:subject",

    "feature:agreement", "feature:attachment", "feature:cancellation", "feature:commitment", "feature:complaint",
    "feature:confidential", "feature:emotion", "feature:legal", "feature:price", "feature:time_critical",

    "verify:allday", "verify:ask_self", "verify:asked", "verify:calc_request", "verify:call_verb", "verify:cancel_end",
    "verify:channel", "verify:clock", "verify:coder_question", "verify:coder_word", "verify:companion",
    "verify:correction", "verify:correction_skip", "verify:day", "verify:deadline", "verify:delegate_word",
    "verify:delete_verb", "verify:device_word", "verify:doc_noun", "verify:event_verb", "verify:event_word",
    "verify:feedback_word", "verify:free_wording", "verify:hedge", "verify:imperative", "verify:invite",
    "verify:list_word", "verify:message_verb", "verify:move_to", "verify:negation", "verify:news",
    "verify:note_particle", "verify:particle", "verify:personal_messages", "verify:polite", "verify:possessive",
    "verify:priority", "verify:recipient_pronoun", "verify:recipient_skip", "verify:recipient_stop",
    "verify:reference_text", "verify:reminder_word", "verify:reported", "verify:self", "verify:send_verb",
    "verify:time_preposition", "verify:title_lead", "verify:todo_noun", "verify:todo_query", "verify:vague_verb",
    "verify:when", "verify:world_news"};
// clang-format on

// A list that is missing switches off what asks for it, and an entry that is not written as the words of a sentence in
// lower case is never found.
inline void ExpectUsable(const WordMap& lists) {
  // Holds views of the keys in lists, which stays alive for the whole call.
  Keys keys;
  for (const auto& [key, entries] : lists) {
    keys.insert(key);
    // An empty list ends the check at once, so later lists and the set of keys are not looked at
    // in that run.
    ASSERT_FALSE(entries.empty()) << key;
    for (const std::string& entry : entries) {
      if (kSpokenLists.contains(key)) {
        // A spoken entry must begin with a capital and end in a full stop or a question mark.
        EXPECT_TRUE(entry == text::Capitalized(entry) && (entry.ends_with('.') || entry.ends_with('?')))
            << key << ": " << entry;
      } else {
        // The entry must already equal its own lowered, one-line form: "Bitte" fails, "bitte"
        // passes.
        EXPECT_EQ(entry, text::OneLine(text::Lower(entry))) << key;
      }
    }
  }
  // Both sets are merged into a copy and compared as a whole, so a key too many fails just like a
  // missing one.
  Keys expected = kSpokenLists;
  expected.insert(kSearchedLists.begin(), kSearchedLists.end());
  EXPECT_EQ(keys, expected);
}

// Whether the words hold more than those of a command, and so can be a title.
inline bool SaysSomething(const WordMap& lists, std::string_view words) {
  // The views point into the entries of lists, so nothing is copied, and lists must not change
  // meanwhile.
  Keys command;
  for (const std::string_view key : {"command", "capture:idea.create", "capture:note.create", "capture:todo.create"}) {
    // All four lists must be there, since the result of find is used directly.
    for (const std::string& entry : lists.find(key)->second) {
      for (const std::string_view word : text::Words(entry)) command.insert(word);
    }
  }
  // Has a name so that it outlives the words that are taken from it.
  const std::string lower = text::Lower(words);
  // One word from outside the commands is enough. If the lists held only "neue" and "notiz", "Neue
  // Notiz" would say nothing, but "Neue Notiz Bad" would, by "bad". Empty text says nothing.
  return std::ranges::any_of(text::Words(lower), [&](std::string_view word) { return !command.contains(word); });
}

}  // namespace kesp::lang::speech
