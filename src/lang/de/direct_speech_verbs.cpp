/*
 * Tells what a German word can be as a verb: which subjects it fits, its form after "du", whether
 * it is also an infinitive or a participle, and whether it helps other verbs. The word lists are
 * spread out once into a map of forms, by rule for weak verbs and with given vowels for the
 * others. A lookup tries the whole word, then the word without an inseparable prefix; only when
 * both fail is a separable prefix taken off and the rest looked up in the same two steps. The map
 * is filled on first use and only read afterwards.
 */
#include "lang/de/direct_speech_verbs.h"

#include <algorithm>
#include <map>
#include <span>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::lang::de {
namespace {

// A row for a verb that no rule covers. An empty field adds no form, and with an empty `du` the
// other forms are stored without a second person.
struct Irregular {
  std::string_view ich;
  std::string_view du;
  std::string_view er;
  std::string_view wir;
  bool infinitive = true;  // what follows "wir"
};

// They help other verbs: "holen will", "bestellt ist".
constexpr Irregular kHelpers[] = {
    {"bin", "bist", "ist", "sind", false},
    {"war", "warst", "war", "waren", false},
    {"wäre", "wärst", "wäre", "wären", false},
    {"habe", "hast", "hat", "haben"},
    {"hab", "", "", ""},
    {"werde", "wirst", "wird", "werden"},
    // No infinitives here: who says "dass wir wollen kommen" has a word order of his own.
    {"kann", "kannst", "kann", "können", false},
    {"muss", "musst", "muss", "müssen", false},
    {"soll", "sollst", "soll", "sollen", false},
    {"will", "willst", "will", "wollen", false},
    {"darf", "darfst", "darf", "dürfen", false},
    {"mag", "magst", "mag", "mögen", false},
};

// Some forms are left out: "meine", "einige", "bitte" and "ende" are nearly always other words.
constexpr Irregular kIrregular[] = {
    {"weiß", "weißt", "weiß", "wissen"},
    {"tue", "tust", "tut", "tun"},
    {"tu", "", "", ""},
    {"", "", "meint", ""},
    {"", "", "einigt", "einigen"},
    {"", "", "bittet", "bitten"},
    {"", "", "endet", "enden"},
};

// Past and subjunctive, the same after "ich" and "er"; "st" and "n" make the others.
constexpr std::string_view kOtherTenses =
    "hatte hätte wurde würde konnte könnte musste müsste sollte wollte durfte dürfte mochte möchte bräuchte wusste "
    "wüsste käme ginge gäbe";

// The stem for "ich" comes from the infinitive, while the vowel after "er" and the past cannot be
// derived and are given.
struct Strong {
  std::string_view infinitive;
  std::string_view er;
  std::string_view past;
};

// Each infinitive must end in "en", since two letters are cut off for the stem: "sehen" gives
// "seh" and so "sehe". Verbs such as "übernehmen", "unterhalten" and "gefallen" stand here in full
// because "über", "unter" and "ge" are in neither list of prefixes.
constexpr Strong kStrong[] = {
    {"beginnen", "beginnt", "begann"},
    {"biegen", "biegt", "bog"},
    {"bieten", "bietet", "bot"},
    {"binden", "bindet", "band"},
    {"bleiben", "bleibt", "blieb"},
    {"braten", "brät", "briet"},
    {"brechen", "bricht", "brach"},
    {"brennen", "brennt", "brannte"},
    {"bringen", "bringt", "brachte"},
    {"denken", "denkt", "dachte"},
    {"empfangen", "empfängt", "empfing"},
    {"empfehlen", "empfiehlt", "empfahl"},
    {"essen", "isst", "aß"},
    {"fahren", "fährt", "fuhr"},
    {"fallen", "fällt", "fiel"},
    {"fangen", "fängt", "fing"},
    {"finden", "findet", "fand"},
    {"fliegen", "fliegt", "flog"},
    {"fließen", "fließt", "floss"},
    {"fressen", "frisst", "fraß"},
    {"frieren", "friert", "fror"},
    {"geben", "gibt", "gab"},
    {"gefallen", "gefällt", "gefiel"},
    {"gehen", "geht", "ging"},
    {"gelingen", "gelingt", "gelang"},
    {"gelten", "gilt", "galt"},
    {"genießen", "genießt", "genoss"},
    {"gewinnen", "gewinnt", "gewann"},
    {"gießen", "gießt", "goss"},
    {"halten", "hält", "hielt"},
    {"hängen", "hängt", "hing"},
    {"heißen", "heißt", "hieß"},
    {"helfen", "hilft", "half"},
    {"kennen", "kennt", "kannte"},
    {"klingen", "klingt", "klang"},
    {"kommen", "kommt", "kam"},
    {"laden", "lädt", "lud"},
    {"lassen", "lässt", "ließ"},
    {"laufen", "läuft", "lief"},
    {"leiden", "leidet", "litt"},
    {"leihen", "leiht", "lieh"},
    {"lesen", "liest", "las"},
    {"liegen", "liegt", "lag"},
    {"lügen", "lügt", "log"},
    {"messen", "misst", "maß"},
    {"nehmen", "nimmt", "nahm"},
    {"nennen", "nennt", "nannte"},
    {"raten", "rät", "riet"},
    {"reißen", "reißt", "riss"},
    {"reiten", "reitet", "ritt"},
    {"rennen", "rennt", "rannte"},
    {"riechen", "riecht", "roch"},
    {"rufen", "ruft", "rief"},
    {"scheiden", "scheidet", "schied"},
    {"scheinen", "scheint", "schien"},
    {"schieben", "schiebt", "schob"},
    {"schlafen", "schläft", "schlief"},
    {"schlagen", "schlägt", "schlug"},
    {"schließen", "schließt", "schloss"},
    {"schneiden", "schneidet", "schnitt"},
    {"schreiben", "schreibt", "schrieb"},
    {"schwimmen", "schwimmt", "schwamm"},
    {"sehen", "sieht", "sah"},
    {"singen", "singt", "sang"},
    {"sitzen", "sitzt", "saß"},
    {"spinnen", "spinnt", "spann"},
    {"sprechen", "spricht", "sprach"},
    {"springen", "springt", "sprang"},
    {"stehen", "steht", "stand"},
    {"stehlen", "stiehlt", "stahl"},
    {"steigen", "steigt", "stieg"},
    {"sterben", "stirbt", "starb"},
    {"streichen", "streicht", "strich"},
    {"streiten", "streitet", "stritt"},
    {"tragen", "trägt", "trug"},
    {"treffen", "trifft", "traf"},
    {"treiben", "treibt", "trieb"},
    {"treten", "tritt", "trat"},
    {"trinken", "trinkt", "trank"},
    {"überfahren", "überfährt", "überfuhr"},
    {"übernehmen", "übernimmt", "übernahm"},
    {"übertreiben", "übertreibt", "übertrieb"},
    {"überweisen", "überweist", "überwies"},
    {"unterbrechen", "unterbricht", "unterbrach"},
    {"unterhalten", "unterhält", "unterhielt"},
    {"unternehmen", "unternimmt", "unternahm"},
    {"unterschreiben", "unterschreibt", "unterschrieb"},
    {"vergessen", "vergisst", "vergaß"},
    {"verlieren", "verliert", "verlor"},
    {"wachsen", "wächst", "wuchs"},
    {"waschen", "wäscht", "wusch"},
    {"weisen", "weist", "wies"},
    {"werben", "wirbt", "warb"},
    {"werfen", "wirft", "warf"},
    {"wiegen", "wiegt", "wog"},
    {"ziehen", "zieht", "zog"},
};

// Those of them that help other verbs: "einkaufen gehe", "reparieren lasse".
constexpr std::string_view kHelping[] = {"bleiben", "fahren", "gehen", "kommen", "lassen"};

// Infinitives only; AddWeak makes the forms. Verbs with a listed prefix can be left out when the
// rest is here: "einkaufen" is found through "kaufen", "bestellen" through "stellen".
constexpr std::string_view kWeak =
    "ahnen ändern antworten arbeiten ärgern atmen backen baden basteln bauen blühen brauchen bremsen buchen bügeln "
    "danken dauern decken dienen drehen drucken drücken duschen eilen fassen fegen fehlen feiern filmen flackern "
    "folgen fordern fragen freuen frühstücken fühlen führen füllen füttern glauben googeln grillen grüßen gucken "
    "handeln heilen heiraten heizen hoffen holen hören husten impfen joggen kämmen kämpfen kaufen kehren kippen "
    "klagen klappen klären kleben klemmen klettern klicken klingeln klopfen kochen kosten krachen kratzen kriegen "
    "kühlen kümmern kündigen kuscheln küssen lachen lagern landen leben lecken legen lehnen leisten leiten lenken "
    "lernen lieben liefern loben locken lohnen lösen lüften machen mahnen mailen malen melden merken mieten mischen "
    "nähen nähern nerven nicken niesen nutzen öffnen ordnen packen parken passen pflanzen pflegen planen platzen "
    "plaudern posten prüfen pumpen putzen quälen rasten rauchen räumen rechnen reden regeln regnen reichen reinigen "
    "reisen retten richten rücken ruhen rühren rutschen sagen sammeln saugen schaden schaffen schalten schämen "
    "schätzen schauen schenken schicken schimpfen schleifen schleppen schmecken schminken schnarchen schneien "
    "schonen schrauben schulden schütteln schützen schwitzen segeln senden setzen sichern siegen sorgen spannen "
    "sparen speichern spenden sperren spielen spülen spüren starten staunen stecken stellen steuern stimmen "
    "stolpern stopfen stoppen stören streicheln streiken stressen stürzen suchen tanken tanzen tauschen teilen "
    "testen tippen trauen träumen trennen trocknen trödeln tropfen trösten turnen üben wachen wählen wandern wärmen "
    "warnen warten wechseln wecken weinen wenden wickeln winken wirken wischen wohnen wundern wünschen würfeln "
    "zahlen zählen zeichnen zeigen zelten zögern zoomen zünden zweifeln";

// Their participle has no "ge" and looks like the form after "er".
constexpr std::string_view kWeakWithoutGe =
    "aktualisieren akzeptieren beantragen bedeuten beeindrucken befürchten begegnen begleiten behaupten beleidigen "
    "benachrichtigen benötigen bereiten beruhigen beschäftigen beschweren besichtigen bestätigen beteiligen "
    "bewältigen diskutieren durchsuchen entfernen entschuldigen erinnern erkälten erkundigen erlauben erledigen "
    "ermöglichen erneuern erwähnen existieren formulieren funktionieren gehören genügen gewöhnen gratulieren "
    "informieren installieren interessieren kontrollieren kopieren korrigieren montieren notieren operieren "
    "organisieren passieren pausieren probieren protestieren rasieren reagieren reduzieren renovieren reparieren "
    "reservieren sortieren spazieren stornieren studieren telefonieren trainieren transportieren überholen "
    "überlegen übernachten überprüfen überraschen überreden übersetzen umarmen unterrichten unterstützen "
    "untersuchen verabreden verabschieden veranstalten verbessern vereinbaren verhindern verlängern verletzen "
    "vermissen vermuten verspäten verständigen verteidigen vervollständigen wiederholen";

// They belong to the verb before them for good.
constexpr std::string_view kInseparable[] = {"be", "ver", "er", "ent", "zer"};

// The first that fits is taken.
constexpr std::string_view kSeparable[] = {
    "heraus", "herein", "herunter", "hinaus",   "hinunter", "ab",     "an",      "auf",    "aus",      "bei",  "da",
    "dabei",  "durch",  "ein",      "entgegen", "fern",     "fertig", "fest",    "fort",   "frei",     "heim", "her",
    "hier",   "hin",    "hoch",     "kennen",   "klar",     "krank",  "leid",    "los",    "mit",      "nach", "rauf",
    "raus",   "rein",   "rüber",    "rum",      "runter",   "schief", "statt",   "teil",   "um",       "vor",  "voran",
    "vorbei", "weg",    "weh",      "weiter",   "wieder",   "zu",     "zurecht", "zurück", "zusammen",
};

// "um" and "durch" leave only these verbs for certain: "Ich steige um.", but "Ich umfahre den Stau."
constexpr std::string_view kLeft[] = {
    "umzieh", "umsteig", "umkehr",    "umbuch",   "umtausch",  "umdreh",
    "umräum", "ummeld",  "durchkomm", "durchles", "durchhalt",
};

bool EndsInAny(std::string_view word, std::initializer_list<std::string_view> ends) {
  return std::ranges::any_of(ends, [&](std::string_view end) { return word.ends_with(end); });
}

bool StartsWithAny(std::string_view word, std::span<const std::string_view> starts) {
  return std::ranges::any_of(starts, [&](std::string_view start) { return word.starts_with(start); });
}

// Counts bytes, not letters, so what is cut must be plain ASCII, as "en", "el", "n" and "t" are.
// `count` must not exceed the size of the word.
std::string WithoutLast(std::string_view word, size_t count) {
  return std::string(word.substr(0, word.size() - count));
}

// "hält" gives "hältst", "liest" stays, "kommt" gives "kommst".
std::string SecondPerson(std::string_view er, std::string_view stem) {
  // After an s sound the ending "st" loses its s, so "isst", "sitzt" and "heißt" are the same
  // after "du" and "er".
  if (EndsInAny(er, {"st", "zt", "ßt", "xt"})) return std::string(er);
  // In "hält" the t belongs to the stem "halt" and must stay: "hältst". In "arbeitet" the stem has
  // its own t and the last one is only the ending, so it goes: "arbeitest".
  const bool keeps_t = stem.ends_with('t') && !er.ends_with("et");
  return (keeps_t ? std::string(er) : WithoutLast(er, 1)) + "st";
}

struct Form {
  // The form after "du"; empty where none is stored, as for infinitives and for a past like "kam".
  std::string second;
  // Several bits may be set: "war" fits "ich" and "er".
  unsigned subjects = 0;
  bool infinitive = false;
  bool participle = false;
  bool helper = false;
  bool weak = false;  // a participle once an inseparable prefix stands before it
};

// The keys are in lower case and compared as they are, so the noun "Essen" is not taken for the
// verb "essen".
class Verbs final {
 public:
  Verbs() {
    for (const Irregular& verb : kHelpers) AddIrregular(verb, true);
    for (const Irregular& verb : kIrregular) AddIrregular(verb, false);
    for (const std::string_view form : text::Words(kOtherTenses)) {
      // "hätte" gives "hättest" here and "hätten" below. All words of this list count as helpers.
      Add(form, kIch | kEr, {.second = std::string(form) + "st", .helper = true});
      Add(std::string(form) + "n", kWir, {.helper = true});
    }
    for (const Strong& verb : kStrong) {
      const std::string stem = WithoutLast(verb.infinitive, 2);
      // Looked up among the strong verbs alone, so a name in kHelping that is missing from kStrong
      // has no effect.
      const bool helper = Contains(kHelping, verb.infinitive);
      Add(stem + "e", kIch, {.helper = helper});
      Add(verb.er, kEr, {.second = SecondPerson(verb.er, stem), .helper = helper});
      Add(verb.infinitive, kWir, {.infinitive = true, .helper = helper});
      Add(verb.past, kIch | kEr, {.helper = helper});
    }
    for (const std::string_view verb : text::Words(kWeak)) AddWeak(verb, false);
    for (const std::string_view verb : text::Words(kWeakWithoutGe)) AddWeak(verb, true);
  }

  // Without a look at separable prefixes.
  std::optional<Verb> Find(std::string_view word) const {
    // The whole word goes first, so that "bereitet" is the participle of "bereiten" and not "be"
    // before "reitet", which would be none.
    if (const auto found = forms_.find(word); found != forms_.end()) return Told("", word, found->second);
    // None of these prefixes begins another, so at most one fits a word and their order does not
    // matter.
    for (const std::string_view prefix : kInseparable) {
      if (!word.starts_with(prefix)) continue;
      const auto found = forms_.find(word.substr(prefix.size()));
      if (found != forms_.end()) return Told(prefix, word, found->second);
    }
    return std::nullopt;
  }

 private:
  // The prefix goes back before the second person: "bekommt" gives "bekommst". An empty one stays
  // empty, or "bekommen" would get "be". A helper with such a prefix helps no longer: "lasse"
  // does, "verlasse" does not.
  static Verb Told(std::string_view prefix, std::string_view word, const Form& form) {
    return {.finite = std::string(word),
            .second = form.second.empty() ? "" : std::string(prefix) + form.second,
            .subjects = form.subjects,
            .infinitive = form.infinitive,
            .participle = form.participle || (form.weak && !prefix.empty()),
            .helper = form.helper && prefix.empty()};
  }

  // A form that several verbs or subjects share keeps all that it can be.
  void Add(std::string_view word, unsigned subjects, const Form& form) {
    // An empty key would make verbs of bare prefixes: the pronoun "er" would be the prefix "er"
    // before an empty form, and "mit" would be found in the same way.
    if (word.empty()) return;
    Form& known = forms_[std::string(word)];
    known.subjects |= subjects;
    // The first second person that is known stays, so the order in which the lists are added
    // decides between two.
    if (known.second.empty()) known.second = form.second;
    known.infinitive |= form.infinitive;
    known.participle |= form.participle;
    known.helper |= form.helper;
    known.weak |= form.weak;
  }

  // Where "ich" and "er" share a word, it is added twice and ends up with both subjects: "muss"
  // fits both and has "musst".
  void AddIrregular(const Irregular& verb, bool helper) {
    Add(verb.ich, kIch, {.second = std::string(verb.du), .helper = helper});
    Add(verb.er, kEr, {.second = std::string(verb.du), .helper = helper});
    Add(verb.wir, kWir, {.infinitive = verb.infinitive, .helper = helper});
  }

  void AddWeak(std::string_view infinitive, bool without_ge) {
    // "feiern" loses only its n and gives "feier" and "feiert"; "kaufen" loses "en" and gives
    // "kauf" and "kauft".
    const bool is_short = EndsInAny(infinitive, {"eln", "ern"});
    const std::string stem = WithoutLast(infinitive, is_short ? 1 : 2);
    // These stems cannot be spoken with a bare t: "arbeit" gives "arbeitet", "öffn" gives "öffnet"
    // and "atm" gives "atmet". "lern" is not among them and gives "lernt".
    const bool needs_e = EndsInAny(stem, {"t", "d", "chn", "ckn", "dn", "ffn", "gn", "tm"});
    const std::string er = stem + (needs_e ? "et" : "t");
    Add(stem + "e", kIch, {});
    // Both "handele" and "handle" are in use; the second is "handel" without "el" and with "le".
    if (infinitive.ends_with("eln")) Add(WithoutLast(stem, 2) + "le", kIch, {});
    // "repariert" is a participle as it stands. "stellt" is none, but the weak flag lets Told make
    // one of "bestellt".
    Add(er, kEr, {.second = SecondPerson(er, stem), .participle = without_ge, .weak = true});
    // The past builds on the form after "er": "kauft" gives "kaufte" and "kauftest", "arbeitet"
    // gives "arbeitete" and "arbeitetest".
    Add(er + "e", kIch | kEr, {.second = er + "est"});
    Add(infinitive, kWir, {.infinitive = true});
  }

  // std::less<> lets find take a string_view without making a string of it first.
  std::map<std::string, Form, std::less<>> forms_;
};

}  // namespace

// Up to two prefixes are seen through: for "mitbekomme", "mit" is taken off here, and Find then
// knows "bekomme" by "be" and "komme".
std::optional<Verb> FindVerb(std::string_view word) {
  // Built once, on the first call; later calls share it and cannot change it.
  static const Verbs verbs;
  if (auto verb = verbs.Find(word)) return verb;
  for (const std::string_view prefix : kSeparable) {
    const bool may_stay = prefix == "um" || prefix == "durch";
    // Words with "um" or "durch" need one of the beginnings in kLeft: "umziehe" passes, while
    // "umfahre" is skipped and ends without a result. "umarme" never gets this far, as it is in
    // the lists as a whole.
    if (!word.starts_with(prefix) || (may_stay && !StartsWithAny(word, kLeft))) continue;
    // A prefix that fits but leaves no verb does not end the search: in "vorbeikomme", "vor"
    // leaves "beikomme", which is unknown, and "vorbei" then leaves "komme".
    if (auto verb = verbs.Find(word.substr(prefix.size()))) {
      // `finite` holds only the rest by now, so "abhole" comes back as "hole" with the prefix
      // "ab", ready to be set apart.
      verb->prefix = prefix;
      return verb;
    }
  }
  return std::nullopt;
}

}  // namespace kesp::lang::de
