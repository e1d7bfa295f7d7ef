/*
 * Lists the English sentence patterns of the fast path, grouped by subject, with a few objections
 * that can turn down a match. A template ties an id to its patterns, and Templates() joins the
 * groups into one list. In a pattern, round brackets hold choices, square ones optional words,
 * braces slots to fill and angle brackets named word sets. An objection gets the taken match,
 * reads its slots and returns a refusal, or nothing to let it pass. Order counts within the groups
 * and between them, since some sentences fit more than one pattern.
 */
#include <algorithm>

#include "base/contains.h"
#include "fastpath/objections.h"
#include "lang/en/fast_path_parts.h"

namespace kesp::lang::en {
namespace {

using fastpath::UnclearRecipient;

// The recipient is checked first, and OldTask is asked only when that raises nothing. If both
// would object, the refusal about the recipient is the one returned.
std::optional<fastpath::Refusal> UnclearTask(const fastpath::Taken& taken) {
  auto refusal = UnclearRecipient(taken);
  return refusal ? refusal : fastpath::OldTask(taken);
}

// "Add lunch to my calendar tomorrow" is about no lunch to my calendar.
std::optional<fastpath::Refusal> UnclearEvent(const fastpath::Taken& taken) {
  // Gets two neighbouring tokens from adjacent_find, so "my calendar" counts but "my new calendar"
  // does not.
  const auto in_calendar = [](const fastpath::Token& a, const fastpath::Token& b) {
    return (a.norm == "my" && b.norm == "calendar") || (a.norm == "todo" && b.norm == "list");
  };
  // The slot is read without a test for its absence, so a template may use this objection only if
  // all its patterns fill {tt}, as the seven of the first event.create do.
  const fastpath::Tokens title = taken.Find("tt")->run;
  // Patterns are counted from zero: in the first event.create, 4 is "schedule (a|an) {tt}". If a
  // pattern is put before it or it is moved, this number has to change too, or the check below
  // falls on another pattern.
  constexpr size_t kAnyTitle = 4;  // the pattern that needs no word for an event
  // This pattern takes whatever follows "schedule a", so a word from kNoEvent is the only hint
  // that no event is meant. The other patterns are not held to that list here.
  if (taken.pattern == kAnyTitle && title.AnyIs(kNoEvent)) return fastpath::Refusal{"G12", "may be no event"};
  // No such pair, which includes a title of one word, leaves the decision to the shared
  // NoNewEvent.
  if (std::ranges::adjacent_find(title, in_calendar) == title.end()) return fastpath::NoNewEvent(taken);
  // The pair inside the title shows that {tt} has run over the words for where to store it. In
  // "add {tt} to my <cal>" they stand outside the slot, and the title stays free of them.
  return fastpath::Refusal{"G12", "the calendar is no part of the title"};
}

std::optional<fastpath::Refusal> TaskOfList(const fastpath::Taken& taken) {
  return fastpath::TaskOfList(taken, {"from", "off", "on"}, "list");
}

// "Tell Anna I'll wait for her": whoever reads it is spoken to otherwise, unless somebody else is meant.
std::optional<fastpath::Refusal> MayMeanReader(const fastpath::Taken& taken) {
  // "It" is left out of the list, so "tell anna it is ready" raises no objection.
  constexpr std::string_view kOthers[] = {"he", "him", "his", "she", "her", "hers", "they", "them", "their"};
  const auto is_other = [&](const fastpath::Token& token) { return Contains(kOthers, token.norm); };
  // Only {text} is searched, so a pronoun for the recipient, as in "tell her i'm late", raises
  // nothing. Every pattern of the template with this objection has to fill that slot.
  if (std::ranges::none_of(taken.Find("text")->run, is_other)) return std::nullopt;
  return fastpath::Refusal{"G12", "the text may speak of its reader"};
}

// Commands about the conversation itself. They fill no slot except in sys.select, where "take the
// second one" gives {ordinal} and "the one with ..." gives {name}. The patterns of sys.cancel name
// no object: "ok, cancel" belongs here, while "cancel the meeting" belongs to event.cancel, so an
// object added here would compete with that template.
std::vector<fastpath::Template> SystemTemplates() {
  // A comma is matched like a word, hence the optional [,] after an opening word: "sorry, can you
  // repeat that" fits with the comma or without it.
  return {
      {.id = "sys.stop",
       .patterns =
           {
               "[(thanks|ok|okay|yes)] [,] (stop|halt|quiet|silence|enough) [(it|that|now)] [<please>]",
               "stop talking",
               "be quiet",
               "shut up",
           }},
      {.id = "sys.cancel",
       .patterns =
           {
               "[(oh|ok|no)] [,] (cancel|nevermind|abort) [<please>]",
               "[(oh|ok|no)] [,] forget (it|that|about it)",
               "[(oh|ok)] [,] (scratch that|don't bother|skip it)",
           }},
      {.id = "sys.repeat",
       .patterns =
           {
               "what did you [just] say",
               "(come again|pardon|say again|what|huh|what was that)",
               "read (that|it|them) [out] [to me] again [<please>]",
               "[sorry] [,] (can|could) you [please] (repeat|say) (that|it) [again] [<please>]",
               "(repeat|say) (that|it) [again] [<please>]",
               "(repeat) [<please>]",
               // The answer is what was told of the message last.
               "did you send (it|that|the message|the email)",
               "(is|was|has) (it|that|the message|the email) [been] sent",
               "who (is|was) (it|that|the message|the email) (for|to|going to)",
           }},
      {.id = "sys.help",
       .patterns =
           {
               "help",
               "what can you do",
               "what can i (ask|say) [you]",
               "how do you work",
           }},
      {.id = "sys.undo",
       .patterns =
           {
               "[please] undo [(that|it|the last one)] [<please>]",
               "(can|could) you [please] undo (that|it)",
               "[please] take (that|it) back [<please>]",
           }},
      {.id = "sys.next",
       .patterns =
           {
               "[and] (next|more) [<please>]",
               "(show|read) [me] more",
               "the next (one|ones)",
           }},
      {.id = "sys.select",
       .patterns =
           {
               "[(take|pick|choose)] [the] {ordinal} [(one|item|entry|option)]",
               "the one with {name}",
           }},
  };
}

std::vector<fastpath::Template> QueryTemplates() {
  // A slot with given words, such as {person=i}, accepts just these and still fills {person}:
  // "what do i have left" gives "i" where "what does anna have left" gives "anna".
  // query.calendar.next stands before query.event_search, whose {event} may also begin with "next"
  // after "when is my".
  return {
      {.id = "query.list",
       .patterns =
           {
               "(what is|what's) on (the|my|our) {list}",
               "(read|show) [me] (the|my|our) {list}",
           }},
      {.id = "query.todos",
       .patterns =
           {
               "what (does|has) {person} [(got|have)] (open|to do|left|on (his|her|their) plate)",
               "what (do|have) {person=i} [(got|have)] (open|to do|left)",
               "(what is|what's) on my <todo> list",
               "what are my (todos|tasks)",
               "(what is|what's) left to do",
               "what do {person=i} have to do today",
               "(do|have) {person=i} [(got|have)] (a|any) <todo> (for|about|regarding) {topic}",
           }},
      {.id = "agent.status",
       .patterns =
           {
               "how far (is|has) <agent> [(got|gotten|along)] with [the] {topic}",
               "how far (is|has) <agent> [(got|gotten|along)]",
               "how far along is <agent> [with [the] {topic}]",
               "(how is|how's) <agent> doing [with [the] {topic}]",
               "(what is|what's) <agent> (doing|working on) [right now]",
               "(is|has) <agent> (done|finished) [yet] [with [the] {topic}]",
               "any (news|update|updates) from <agent>",
               "what did <agent> (say|find) about [the] {topic}",
           }},
      {.id = "query.calendar.customer",
       .patterns =
           {
               "(what|which) (customer|client) (appointments|meetings) do i have {time}",
               "(what|which) (customer|client) (appointments|meetings) are (there|coming up|scheduled) {time}",
               "do i have [any] (customer|client) (appointments|meetings) {time}",
           }},
      {.id = "query.calendar.next",
       .patterns =
           {
               "what are my next (appointments|meetings|events)",
               "(what is|what's|when is|when's) my next (appointment|meeting|event)",
               "[my] (next|upcoming) (appointments|meetings|events)",
               "(what is|what's) next on (my|our|the) <cal>",
           }},
      {.id = "query.calendar",
       .patterns =
           {
               "what do i have {time}",
               "what (are we|am i) doing {time}",
               "do we have [any] (anything|plans|meetings|appointments) {time}",
               "what are my (appointments|meetings|events|calendar entries) [for] {time}",
               "(what is|what's) on my <cal> {time}",
               "(what is|what's) on [(my|the) agenda] {time}",
               "[my] (appointments|meetings) {time}",
               "(what|which) (meetings|appointments) do i have {time}",
               "[do i have] [any] (anything|plans|meetings|appointments) [on] {time}",
               "what does my (day|week) look like {time}",
               "(what does my day look like|what's my day like|how does my day look)",
               "what does {time} look like",
               "(show|read|tell) me (my|the|our) (appointments|meetings|calendar) [for] [{time}]",
           }},
      {.id = "query.free_time",
       .patterns =
           {
               "(am i|are we) (free|available) {time}",
               "do (i|we) have time {time}",
               "is {time} [still] free",
           }},
      {.id = "query.event_search",
       .patterns =
           {
               "(when is|when are|when's) (my|the|our) {event}",
               "(when is|when are|when's) [(my|the|our)] {event=[next] {_occasion}}",
               "what time is (my|the|our) {event={_occasion}}",
               "do (i|we) have (a|an) {event={_occasion}} {time}",
               "when do i have (my|the|a) {event={_eventref}}",
               "when do (i|we) (have|need) to (be at|go to|see) the {event=(<visit>)}",
           }},
  };
}

// Changes to lists and events. event.move.by takes {time={_later}} right after the event or after
// "back", whereas event.move wants its {time} after "to", or after "for" with "reschedule". "Move
// the meeting to friday" therefore belongs to event.move.
std::vector<fastpath::Template> ListAndEventTemplates() {
  // The string pieces of list.add are joined into one pattern, and the blanks at their ends
  // separate words: without the first one, "as well" would become "aswell". Patterns that differ
  // only in {event} and {event={_eventref}} accept two kinds of wording but fill the same slot.
  return {
      {.id = "list.add",
       .patterns = {"(add|put|stick|throw|write) [(also|please|just|quickly)] ({item}|{items}) [(also|please|too|as "
                    "well)] (to|on) "
                    "(the|my|our) {list} [(too|as well)]"}},
      {.id = "event.cancel",
       .patterns = {"(cancel|call off) (the|my|our) {event}", "(cancel|call off) (the|my|our) {event={_eventref}}"}},
      {.id = "event.move.by",
       .patterns = {"(move|push|shift|postpone) (the|my|our) {event={_eventref}} [back] {time={_later}}"}},
      {.id = "event.move",
       .patterns =
           {
               "(move|reschedule|push|shift) (the|my|our) {event} to {time}",
               "(move|reschedule) (the|my|our) {event={_eventref}} to {time}",
               "reschedule (the|my|our) ({event}|{event={_eventref}}) for {time}",
           }},
  };
}

// Work handed to an agent, and phone calls. This group is joined before the messages and tasks,
// where "tell {person}" and "{person1} should" begin the same way with a person in place of the
// agent. Placed later, a word from <agent> or <coder> could be taken for a person first.
std::vector<fastpath::Template> AgentAndCallTemplates() {
  // The last two patterns of agent.delegate name no agent and keep the verb in {text}: "research
  // flights to rome" gives the whole sentence, not just "flights to rome". In call.start, "call
  // anna on her mobile" gives {person} anna and {phone} mobile, but "make a call" fills no slot,
  // so whoever handles the id must cope without a person.
  return {
      {.id = "agent.delegate",
       .patterns =
           {
               "(ask|tell) <agent> [(,|:)] [to] {text}",
               "[hey] <agent> (:|,) {text}",
               "<agent> should {text}",
               "let <agent> {text}",
               "(hand|pass|give) (this|that|it) [over] to <agent> [:] [,] {text}",
               "<coder> (:|,) {text}",
               "[a] (task|todo) for <coder> [:] [,] {text}",
               "<coder> should {text}",
               "{text=research {_}}",
               "{text=(write|draft|prepare) [me] (a|an|the) (proposal|quote|concept|draft) {_}}",
           }},
      {.id = "call.start",
       .patterns =
           {
               "[<please>] (call|phone|ring|dial) [the] {person} [(back|again)] [(now|<please>)]",
               "[<please>] (call|phone|ring) {person=(him|her|them)} [(back|again)] [(now|<please>)]",
               "[<please>] give {person} a (call|ring) [(now|<please>)]",
               "(i want|i'd like|i would like) to (call|phone|ring) [the] {person}",
               "[<please>] (call someone|make a call|call back)",
               "[<please>] (connect me (to|with)|put me through to) {person}",
               "(i want|i'd like|i would like) to (talk|speak) to {person}",
               "can i (talk|speak) to {person}",
               "[<please>] (call|phone|ring) {person} (on|at) [(his|her|their)] {phone=(mobile|cell|work|office|home)} "
               "[(phone|number)] [<please>]",
               "[<please>] (call|phone|ring) {person} {phone=(mobile|cell|work|office|home)} [(phone|number)] "
               "[<please>]",
           }},
  };
}

// New messages and replies, with their text or still without it. In the first message.clause, the
// word that opens the clause goes into {clause} and the rest into {text}: "tell anna that dinner
// is ready" gives "that" and "dinner is ready". message.verbatim fills no {clause}. Where "about"
// opens the text in message.channel.about, it stays part of it: "email anna about the offer" gives
// "about the offer".
std::vector<fastpath::Template> MessageTemplates() {
  // message.clause stands here twice. The second, behind message.verbatim, does without an opening
  // word in all but its last pattern, as in "tell anna dinner is ready", and it alone carries
  // MayMeanReader. Merging the two would lose that order and put the objection on both. In
  // message.verbatim, the two patterns whose free {text} follows {person} with no mark between
  // them come last, since nothing there shows where the name ends.
  return {
      {.id = "message.open",
       .patterns =
           {
               "(text|message|write) [to] {person}",
               "(send|write) {person} (a message|a text|a note) [<via>]",
               "(send|write) {person} (a|an) {channel=(<chan>)}",
               "[(send|write)] [(a|new)] (message|text) to {person} [<via>]",
               "(send|write) a [new] (message|text)",
           }},
      {.id = "message.reply",
       .patterns =
           {
               "(reply|respond) to {person} [<via>] (:|,) {text}",
               "(reply|respond) to {person=(him|her|them)} [(:|,)] {text}",
               "(reply|respond|answer|write back|text back) : {text}",
               "(reply|respond) to {person} [<via>]",
               "(reply|respond) to {person=(him|her|them)} [<via>]",
           }},
      {.id = "message.reply.ordinal",
       .patterns =
           {
               "(reply|respond) to the {ordinal} (message|one) (:|,) {text}",
               "(reply|respond) to the {ordinal} (:|,) {text}",
               "answer the {ordinal} (message|one) (:|,) {text}",
               "(reply|respond) to the {ordinal} (message|one)",
               "answer the {ordinal} (message|one)",
           }},
      {.id = "message.channel",
       .patterns =
           {
               "[send] [(a|an)] {channel=(<chan>)} [message] to {person} (:|,) {text}",
               "[send] [(a|an)] {channel=(<chan>)} [message] to {person=<people>} (:|,) {text}",
               "{channel=(<chan>)} {person} (:|,) {text}",
               "{channel=(<chan>)} {person=<people>} (:|,) {text}",
           }},
      {.id = "message.channel.about",
       .patterns =
           {
               "[send] [(a|an)] {channel=(<chan>)} [message] to {person} [,] {clause=that} {text}",
               "[send] [(a|an)] {channel=(<chan>)} [message] to {person} {text=about {_}}",
               "{channel=(email|e-mail|mail)} {person} {text=about {_}}",
               "{channel=(<chan>)} {person=<people>} [,] {clause=that} {text}",
           }},
      {.id = "message.override",
       .patterns =
           {
               "<sayverb> {person} [<via>] (right away|directly|immediately) [[,] without asking] (:|,) {text}",
           }},
      {.id = "message.clause",
       .patterns =
           {
               "(tell|text|message|write) [to] {person} [<via>] [,] {clause=that} {text}",
               "(send|write) {person} (a message|a text|a note) [<via>] [,] {clause=that} {text}",
               "(send|write) {person} (a|an) {channel=(<chan>)} [message] [,] {clause=that} {text}",
               "let {person} know [<via>] [,] {clause=that} {text}",
               "ask {person} [<via>] [,] {clause=(if|whether|<asking>)} {text}",
               "ask {person=(him|her|them)} [,] {clause=(if|whether|<asking>)} {text}",
               "(tell|text|message|write) {person=<people>} [<via>] [,] {clause=that} {text}",
               "(tell|text|message|write) {person=(him|her|them)} [instead] [,] {clause=that} {text}",
               "(tell|ask) {person} [<via>] {clause=to} {text}",
           }},
      // What stands before ":" or "via" is the whole name, so these come first.
      {.id = "message.verbatim",
       .patterns =
           {
               "(<msgverb>|tell) {person} [<via>] : {text}",
               "(<msgverb>|tell) {person=<people>} [<via>] : {text}",
               "(write|send) (a message|a text|a note) to {person} [<via>] saying [that] {text}",
               "(send|shoot|drop) {person} (a message|a text|a note) [<via>] saying [that] {text}",
               "say {text=(hi|hello|goodbye|<greeting>)} to {person}",
               "wish {person} [a] {text=<greeting>}",
               "(<msgverb>|tell) {person=(him|her|them)} : {text}",
               "(<msgverb>|tell) [(in|to)] the {person={_group}} : {text}",
               "<msgverb> in [the] {person={_chat}} : {text}",
               "<msgverb> [to] [the] {person={_numbered}} : {text}",
               "(send|write) {person} (a|an) {channel=(<chan>)} [message] (:|,|saying) {text}",
               "[(a|new)] (message|text|note) (to|for) {person} [<via>] : {text}",
               "(write|send) (a message|a text|a note) (to|for) {person} [<via>] : {text}",
               "(send|write) {person} (a message|a text|a note|a quick message|a quick text) [<via>] : {text}",
               "[(a|new)] (message|text|note) (to|for) {person} via {channel} {text}",
               "send (a message|a text|a note) to {person} via {channel} {text}",
               "(text|message|write) {person} [<via>] , {text}",
               "(text|message|write|tell) {person} {text=(yes|no|ok|okay|hello|hi|hey|<greeting>)}",
               "(text|message|write|tell) {person} {text=<greeting> {_}}",
               "(text|message|write|tell) {person=(him|her|them)} {text=(yes|no|ok|okay|hello|hi|hey|<greeting>)}",
               "(text|message|write|tell) {person=(him|her|them)} {text=<greeting> {_}}",
               "(message|text) to {person} [<via>] , {text}",
               "(write|send) (a message|a text|a note) (to|for) {person} [<via>] , {text}",
               "(send|write) {person} (a message|a text|a note|a quick message|a quick text) [<via>] , {text}",
               "[(a|new)] (message|text|note) (to|for) {person} {text}",
               "send (a message|a text|a note) to {person} {text}",
           }},
      {.id = "message.clause",
       .patterns =
           {
               "(tell|text|message|write) {person} {text=(i'm|i'll|i've|we're|we'll|we've) {_}}",
               "(tell|text|message|write) {person=(him|her|them)} {text=(i'm|i'll|i've|we're|we'll|we've) {_}}",
               "let {person} know {text=(i'm|i'll|i've|we're|we'll|we've) {_}}",
               "(tell {person}|let {person} know) {text=(the|my|our|it|dinner|lunch|breakfast|everything) {_}}",
               "tell {person} (he|she) (needs|has) {clause=to} {text}",
           },
       .objection = MayMeanReader},
  };
}

std::vector<fastpath::Template> TaskTemplates() {
  return {
      {.id = "todo.for.delegate",
       .patterns = {"delegate [(this|it)] to {person} [(:|,)] {tt}"},
       .objection = UnclearRecipient},
      {.id = "todo.for",
       .patterns =
           {
               "[<todoverb>] [<self>] [<art>] [new] <todo> for {person=me} [(:|,)] {tt}",
               "[<todoverb>] [<art>] [new] <todo> for [the] {person} [(:|,)] {tt}",
           },
       .objection = UnclearTask},
      {.id = "todo.for.modal", .patterns = {"{person1} (should|needs to|has to|must) {tt}"}},
      {.id = "reminder.self",
       .patterns = {"remind {person=me} [,] {rt}", "remind us [,] {rt}",
                    "(set|add|create) a [new] reminder (to|:|,) {rt}", "[(a|new)] reminder : {rt}"}},
      {.id = "reminder.other", .patterns = {"remind {person1} {rt}"}},
      {.id = "todo.self",
       .patterns =
           {
               "[(new|a)] <todo> ({time=by [<capnext>] (<capday>)}|for {time=[<capnext>] (<capday>)}) [(:|,)] {tt}",
               "<todoverb> [<self>] [<art>] [new] <todo> [(:|,)] {tt}",
               "[(new|a)] <todo> [(:|,)] {tt}",
               "(add|put|save|create) [(this|it)] as (a|an) <todo> [(:|,)] {tt}",
               "(add|put) {tt} (to|on) my (<todo> list|todos|tasks)",
               "write [<art>] <todo> : {tt}",
           }},
      {.id = "todo.complete",
       .patterns =
           {
               "(check|tick|cross) off [the] [<todo>] {title}",
               "mark [the] [<todo>] {title} as (done|complete|completed|finished)",
           },
       .objection = TaskOfList},
      {.id = "todo.open", .patterns = {"<todoverb> [<self>] [<art>] [new] <todo> [for {person1}]", "a new <todo>"}},
      {.id = "reminder.open",
       .patterns = {"remind {person=me} [<please>]", "(set|add|create|new) [(a|new)] reminder",
                    "(set|add|create) a [new] reminder (for|at) {time}"}},
  };
}

// Ideas, notes and events. note.open stands before note.create, whose "[(new|a)] note {content}"
// could otherwise read "note to self" as a note saying "to self". Within note.create the longer
// form is ahead of that one too, so that "note to self: buy stamps" gives "buy stamps".
std::vector<fastpath::Template> NoteAndEventTemplates() {
  // UnclearEvent knows the patterns of the first event.create by position, so reorder them only
  // together with kAnyTitle. The second event.create has the same id but no objection, so a title
  // taken there is not checked by UnclearEvent. list.add.short has a pattern that begins with a
  // free slot and no verb, and it stands at the very end, after everything with a clearer
  // beginning.
  return {
      {.id = "idea.create",
       .patterns =
           {
               "[(new|an)] (idea|ideas) [(:|,)] {content}",
               "i (have|got|had) an idea [(:|,)] {content}",
               "(note|save|write down|jot down) [(an|this|my|the)] (idea|ideas) [(:|,)] {content}",
               "(note|save|add) [(this|it)] as an idea [(:|,)] {content}",
           }},
      {.id = "note.open",
       .patterns = {"[(a)] new note", "note to (self|myself|me)", "(take|make|write|create) a [new] note",
                    "write this down"}},
      {.id = "note.create",
       .patterns =
           {
               "note [(this|that|it)] down [(:|,)] [that] {content}",
               "note to (self|myself|me) [(:|,)] [that] {content}",
               "note [,] that {content}",
               "[(new|a)] note [(:|,)] {content}",
               "(take|make) a note [(:|,)] [that] {content}",
               "write a note : {content}",
               "remember [,] that {content}",
               "(jot|write) down [(:|,)] [that] {content}",
               "{content} [,] (note|write) (that|this|it) down",
           }},
      {.id = "idea.open", .patterns = {"[(a)] new idea", "i (have|got|had) an idea"}},
      // What stands before "my calendar" is the whole title, so this comes before the third.
      {.id = "event.create",
       .patterns =
           {
               "[(a|new)] {tt=[(<visit>|dentist's|doctor's)] (<eventword>) {_}}",
               "[(a|new)] (<eventany>) : {tt}",
               "(put|add) {tt} (on|to|in) (my|the) <cal> [[(for|on)] {time}]",
               "(schedule|book|set up|add|create) [<self>] [(a|an)] "
               "{tt=[(<visit>|dentist's|doctor's)] (<eventany>) {_}}",
               "schedule (a|an) {tt}",
               "make [<self>] (a|an) [new] {tt=(appointment|meeting) {_}}",
               "(schedule|book|set up|add|create) [<self>] [(a|an)] {tt={_planned}}",
           },
       .objection = UnclearEvent},
      // Without a verb, so that whatever begins like something else comes first.
      {.id = "event.create", .patterns = {"{tt={_planned}}"}},
      {.id = "list.add.short",
       .patterns = {"({item}|{items}) on (the|my|our) {list}", "[(on|for) (the|my|our)] {list} : ({item}|{items})"}},
  };
}

}  // namespace

std::vector<fastpath::Template> Templates() {
  return fastpath::Joined(SystemTemplates(), QueryTemplates(), ListAndEventTemplates(), AgentAndCallTemplates(),
                          MessageTemplates(), TaskTemplates(), NoteAndEventTemplates());
}

}  // namespace kesp::lang::en
