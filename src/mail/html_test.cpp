/*
 * Feeds small pieces of HTML to TextOfHtml and WithoutReferences and compares the results with
 * exact texts, line breaks included. Tables of cases cover breaks and marks, hidden content and
 * character references. The last test repeats tags without an end and bounds only the size of the
 * result.
 */
#include "mail/html.h"

#include <gtest/gtest.h>

namespace kesp::mail {
namespace {

// At most two breaks are written. "</li><li><p>" makes three, yet a single empty line stands
// before "- Eier".
TEST(Html, TagsMakeLines) {
  const struct {
    std::string html;
    std::string text;
  } kCases[] = {
      {"<p>Hallo</p><p>Welt &amp; mehr</p>", "Hallo\n\nWelt & mehr"},
      {"Text<br/>neu&nbsp;&nbsp;Zeile\r\nhier", "Text\nneu Zeile hier"},
      {"a<span>b</span>c < d <3 x@y", "abc < d <3 x@y"},
      {"<table><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>", "a b\n\nc d"},
      {"<tr><th>Datum</th><th>Betrag</th></tr>", "Datum Betrag"},
      {"<ul><li>Brot</li><li><p>Eier</p></li></ul>", "- Brot\n\n- Eier"},
      {"<blockquote>a<blockquote>b</blockquote>c</blockquote>danach", "> a\n> > b\n> c\ndanach"},
      {"<pre>Hallo,\n\n&gt; alt\nneu</pre> und\nweiter", "Hallo,\n\n> alt\nneu\nund weiter"},
      {"", ""},
  };
  for (const auto& [html, text] : kCases) EXPECT_EQ(TextOfHtml(html), text) << html;
}

// Content without its end is read after all: an open style counts as text, and an open hidden
// element makes TextOfHtml read everything again with hidden parts.
TEST(Html, WhatNobodySeesIsNotRead) {
  const struct {
    std::string html;
    std::string text;
  } kCases[] = {
      {"<!DOCTYPE html><head><title>Neu</title><style>p > a {}</style></head><SCRIPT src=x>1 < 2</script >da", "da"},
      {"<!--[if mso]><p>alt</p><![endif]--><![if !mso]>neu<![endif]><?xml x?>", "neu"},
      {"<!--[if !mso]><!-->neu<!--<![endif]-->", "neu"},
      {"Früh&shy;lings\u200b&zwnj;fest&#8203;\ufeff", "Frühlingsfest"},
      {"<style>ohne Ende", "ohne Ende"},
      {"<div style='DISPLAY: none; x'>Nur<div>heute</div><style>p</style></div>Neu<img style=\"display:none\"> da",
       "Neu da"},
      {"<p style=\"visibility:hidden\">ohne Ende<p>da", "ohne Ende\nda"},
      {"<!-- ohne Ende <b>da</b>", "da"},
  };
  for (const auto& [html, text] : kCases) EXPECT_EQ(TextOfHtml(html), text) << html;
}

// "&ampersand" has no semicolon, so shorter names are tried from six letters down until "amp"
// fits, which leaves "ersand". "&amp;lt;" is resolved once only, not twice.
TEST(Html, ReferencesStandForCharacters) {
  const struct {
    std::string text;
    std::string plain;
  } kCases[] = {
      {"I&#39;m &lt;b&gt; &euro;5 &#x20AC; &#128;", "I'm <b> €5 € €"},
      {"M&uumlller &ampersand &notin; &acE;", "Müller &ersand ∉ ∾̳"},
      {"A&B, R&D; &; &#; &#x; &#xZ; &", "A&B, R&D; &; &#; &#x; &#xZ; &"},
      {"&#0; &#55296; &#1114112; &#99999999999999999999;.", "\ufffd \ufffd \ufffd \ufffd."},
      {"&amp;lt;", "&lt;"},
  };
  for (const auto& [text, plain] : kCases) EXPECT_EQ(WithoutReferences(text), plain);
}

// Each quotation once repeated the marks of all around it.
TEST(Html, HostileTagsStaySmall) {
  for (const std::string_view piece :
       {"<blockquote>a", "<blockquote><li>a", "<a", "<!--", "<script>", "&#8203;<p>", "<p style=display:none>"}) {
    std::string html;
    while (html.size() < 200'000) html += piece;
    // The bound leaves room for the marks: "<blockquote>a" has 13 characters and yields up to 22,
    // a break, ten marks and the letter, so about 338,000 in all.
    EXPECT_LT(TextOfHtml(html).size(), 500'000U) << piece;
  }
  std::string deep;
  for (int i = 0; i < 50; ++i) deep += "<blockquote>";
  // Fifty levels give ten marks, since deeper quotations are not told apart.
  EXPECT_EQ(TextOfHtml(deep + "a"), "> > > > > > > > > > a");
}

}  // namespace
}  // namespace kesp::mail
