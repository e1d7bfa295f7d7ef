/*
 * Tells from the words a user chose for a recipient whether that is a woman, a man or cannot be
 * told. The name is trimmed and put in lower case, compared as a whole with the pronouns, and then
 * word by word with two lists, titles and relations before first names. The first hit decides. All
 * of it is lookup in constant text, so nothing is kept between calls.
 */
#include "lang/speech/reader.h"

#include <string>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::lang::speech {
namespace {

// In German and English.
struct Names {
  // Lower-case words separated by spaces, since they are compared with a lower-cased name. Where a
  // list runs over several literals, each but the last must end in a space, or two words would
  // merge into one.
  std::string_view women;
  // Searched after the women, so a word put in both lists would count as a woman's.
  std::string_view men;
};

// Compared with the whole name and not with its words: "ihr Bruder" finds nothing here and goes on
// to "bruder", a man. Looked up word by word, "ihr" would make him a woman.
constexpr Names kPronouns = {"sie ihr her", "ihn ihm him"};

// The first that has one of the words decides: "Lukas Mama" is a woman. Names that both women and men have are missing.
constexpr Names kNames[] = {
    {
        "frau mrs ms mama mami mutti mutter oma omi großmutter schwester tante tochter freundin cousine chefin "
        "kollegin nachbarin mom mommy mum mother grandma granny grandmother sister aunt daughter wife girlfriend",
        "herr herrn mr papa papi vati vater opa opi großvater bruder onkel sohn mann freund cousin chef "
        "dad daddy father grandpa grandfather brother uncle son husband boyfriend kollege nachbar",
    },
    {
        "alice amelie amy angelika anja anke anna anne annette annika antje astrid barbara beate birgit birte "
        "brigitte britta carina carla carmen charlotte chloe christa christiane christina christine clara claudia "
        "cornelia daniela diana doris elena elif elisa elisabeth elizabeth ella ellen emilia emily emma erika esther "
        "eva fatma finja franziska frieda gabi gisela grace greta gudrun hanna hannah heidi heike helena helga hilde "
        "ida ines inga inge ingrid irene iris isabel isabella jana janina jasmin jennifer jenny jessica johanna "
        "judith julia juliane karen karin karla kate katharina kathrin katie katja katrin kerstin klara lara laura "
        "lauren lea lena leni leonie lilly lily lina linda lisa lotte louisa lucy luisa luise magdalena maja manuela "
        "mareike margit maria marie marina marion marlene martha martina mary mathilda megan melanie mia michaela "
        "mila miriam mona monika nadine nadja nancy natalie nele nicole nina nora olga olivia paula pauline petra pia "
        "rachel rebecca regina renate rita romy rosa ruth sabine sabrina sandra sara sarah silke silvia sofia sofie "
        "sonja sophia sophie stefanie stella stephanie susan susanne svenja sylvia tanja theresa tina ulrike ursula "
        "uta ute vanessa vera verena veronika victoria viktoria yvonne zoe",
        "adam ahmet alexander ali andreas anton arne arthur axel ben benjamin bernd bill björn bob brian carl carsten "
        "christian christoph christopher daniel dave david dennis detlef dieter dirk dominik eduard elias emil eric "
        "erik ethan fabian felix finn florian frank franz frederik fritz georg george gerd gerhard gregor günter "
        "hannes hans harald heiko heinz helmut hendrik henri henrik henry holger ingo jack jakob james jan jannik "
        "jason jens joachim jochen joe johann johannes john jonas jonathan josef julian jürgen kai karl karsten kevin "
        "klaus konstantin lars lasse leo leon leonard levi liam linus lorenz louis ludwig luis lukas lutz malte "
        "manfred manuel marc marcel marco marcus mario mark marko markus martin marvin mathias matt matthew matthias "
        "max maximilian mehmet michael mike mohammed moritz murat mustafa nico niklas nils noah norbert olaf ole "
        "oliver oskar otto pascal patrick paul peter phil philipp rainer ralf ralph reiner richard robert rolf roman "
        "rudolf ryan rüdiger samuel sebastian simon stefan steffen stephan steve steven sven theo thomas thorsten "
        "till tim timo tobias tom torben torsten udo uwe valentin vincent volker werner wilhelm william wolfgang "
        "yannick yusuf",
    },
};

// Whole words must match. Here kAnybody means only that this pair of lists lacks the word, and the
// caller goes on searching.
Reader Find(const Names& names, std::string_view word) {
  if (Contains(text::Words(names.women), word)) return Reader::kWoman;
  return Contains(text::Words(names.men), word) ? Reader::kMan : Reader::kAnybody;
}

}  // namespace

Reader ReaderOf(std::string_view recipient) {
  const std::string named = text::Lower(text::Trim(recipient));
  if (const Reader reader = Find(kPronouns, named); reader != Reader::kAnybody) return reader;
  // The lists must be the outer loop. For "Lukas Mama" the first list passes over "lukas" and
  // finds "mama", a woman; with the loops swapped, "lukas" would be found first, in the second
  // list, and make it a man.
  for (const Names& names : kNames) {
    // Within one pair of lists the earliest known word wins: "Anna Thomas" is a woman, and in
    // "Anna Berg" the unknown "berg" changes nothing.
    for (const std::string_view word : text::Words(named)) {
      if (const Reader reader = Find(names, word); reader != Reader::kAnybody) return reader;
    }
  }
  return Reader::kAnybody;
}

}  // namespace kesp::lang::speech
