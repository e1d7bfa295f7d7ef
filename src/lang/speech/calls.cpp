// Phone calls.
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// By the kind in the action, then German and English. A kind that is not listed, or an empty one,
// is found as an empty text; Confirmed and PhoneLabel count on that.
constexpr Phrase kPhones[] = {
    {"home", "privat", "home"},
    {"work", "Büro", "work"},
    {"mobile", "Handy", "mobile"},
};

// Words everything said about one call. It keeps a reference to the action, so it must not outlive
// it; the functions at the end of the file make one for a single sentence and drop it.
class Call final : Grammar {
 public:
  // The name from the params wins. Without it the callee is what the user spoke, told back from
  // the other side: "my boss" becomes "your boss". With neither, `callee_` is empty and each
  // sentence has to do without it.
  Call(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        name_(action.params.Text("name")),
        callee_(name_.empty() ? ToldBack(action.params.Text("spoken")) : name_) {}

  // The private failure must be checked before the plain inbox case, which would otherwise take
  // it. A status without a sentence, such as a draft, gives an empty text and not nullopt.
  Sentence Said() const {
    if (action_.status == core::status::kDone) return Dialled();
    if (action_.status == core::status::kRejected) return Refused();
    if (action_.status == core::status::kError) return Failed();
    if (action_.status == core::status::kInbox && action_.params.Text("failure") == "private") {
      return Say("Anrufen kann ich nur für dich, nicht hier. Hab's in den Eingangskorb gelegt.",
                 "I only make calls for you, not here. I put it in the inbox.");
    }
    if (action_.status == core::status::kInbox) {
      return Say("Anrufe mache ich nur nach Rückfrage. Hab's in den Eingangskorb gelegt.",
                 "Calls need a confirmation. I put it in the inbox.");
    }
    if (action_.status == core::status::kDiscarded) return Say("Okay, verworfen.", "OK, discarded.");
    return "";
  }

  // Tells which of the callee's numbers it is, where that has a name.
  Sentence Confirmed() const {
    // Without a callee there is nothing to name, and the general question is asked instead.
    if (callee_.empty()) return std::nullopt;
    const std::string phone = Find(kPhones, action_.params.Text("phone"));
    // The German sentence begins with the callee and so takes the capitalized form, "Deine Mutter
    // anrufen?"; the English one takes {2}, the callee as it is. With "mobile" the phone adds ",
    // Handy," or ", mobile"; without a label it adds nothing, commas included.
    return Say("{}{} anrufen?", "Call {2}{1}?", text::Capitalized(callee_), Led(", {},", ", {}", phone), callee_);
  }

  std::string Asked(std::span<const std::string> options) const {
    // No options means that nobody was found to choose from, so this asks for the person even when
    // a name is known.
    if (options.empty()) return Say("Wen soll ich anrufen?", "Who should I call?");
    const std::string choice = Or(options);
    // Without a name the options are people; with one they are that person's numbers.
    if (name_.empty()) return Say("Wen meinst du: {}?", "Who do you mean: {}?", choice);
    if (!action_.params.Flag("missing")) {
      return Say("Welche Nummer von {}: {}?", "Which number for {}: {}?", name_, choice);
    }
    // "missing" says that the wanted kind of number is not there, so the others are offered. They
    // begin a sentence of their own, hence the capital: "A or b?".
    return Say("Für {} ist keine Nummer „{}“ hinterlegt. {}?", "There's no {1} number for {0}. {2}?", name_,
               PhoneLabel(*this, action_.params.Text("phone")), text::Capitalized(choice));
  }

 private:
  std::string Dialled() const {
    // The blank belongs to the callee, so that without one the sentence closes up: "Calling. Your
    // phone will ring in a moment."
    const std::string callee = Led(" {}", " {}", callee_);
    if (action_.params.Flag("dry_run")) {
      return Say("Probelauf: Ich würde jetzt{} anrufen. Es wird nicht wirklich gewählt.",
                 "Dry run: I would call{} now. Nothing is actually dialed.", callee);
    }
    return Say("Ich rufe{} an. Dein Telefon klingelt gleich.", "Calling{}. Your phone will ring in a moment.", callee);
  }

  std::string Failed() const {
    const std::string callee = Led(" bei {}", " to {}", callee_);
    // Here the outcome is unknown, so the sentence must not say that the call failed.
    if (action_.params.Text("failure") == "unanswered") {
      return Say("Die Telefonanlage hat nicht geantwortet – ich weiß nicht, ob der Anruf{} zustande kommt.",
                 "The phone server didn't answer, so I don't know whether the call{} will go through.", callee);
    }
    return Say("Der Anruf{} hat nicht geklappt.", "The call{} didn't go through.", callee);
  }

  Sentence Refused() const {
    // Checked before the callee, as this sentence needs none. Any reason other than "no number" is
    // told as a contact that was not found.
    if (action_.reason == "calls not configured") {
      return Say("Anrufen ist bei mir nicht eingerichtet.", "Calling isn't set up.");
    }
    if (callee_.empty()) return std::nullopt;
    return action_.reason == "no number"
               ? Say("Für {} ist keine Telefonnummer hinterlegt.", "There's no phone number for {}.", callee_)
               : Say("Ich finde {} nicht im Adressbuch.", "I can't find {} in the contacts.", callee_);
  }

  // Members are set in this order, and `callee_` is made from `name_`, so it must stay behind it.
  const core::Action& action_;
  const std::string name_;
  const std::string callee_;
};

}  // namespace

Sentence SayCall(const Grammar& grammar, const core::Action& action) {
  if (action.capability != "call.start") return std::nullopt;
  return Call(grammar, action).Said();
}

Sentence ConfirmCall(const Grammar& grammar, const core::Action& action) {
  if (action.capability != "call.start") return std::nullopt;
  return Call(grammar, action).Confirmed();
}

// Unlike the two above, this does not look at the capability; the caller must know that the action
// is a call.
std::string CallQuestion(const Grammar& grammar, const core::Action& action, std::span<const std::string> options) {
  return Call(grammar, action).Asked(options);
}

std::string PhoneLabel(const Grammar& grammar, std::string_view kind) {
  const std::string label = grammar.Find(kPhones, kind);
  return label.empty() ? grammar.Say("andere Nummer", "other number") : label;
}

}  // namespace kesp::lang::speech
