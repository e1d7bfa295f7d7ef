// Whom somebody wants to call, and under which number, in the words of a request.
#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "calls/contacts.h"

namespace kesp::calls {

// The numbers in these answers can be dialled as they stand, and have the labels that ParseLabel gives.
struct Found {
  Contact contact;
  Number number;
};
struct WhichContact {
  std::vector<Contact> contacts;
};
struct WhichNumber {
  Contact contact;
  std::vector<Number> numbers;
  bool missing = false;  // none has the label that was asked for
};
struct NoNumber {
  Contact contact;
};
struct Nobody {};
using Callee = std::variant<Found, WhichContact, WhichNumber, NoNumber, Nobody>;

// "Bei der Firma Nordlicht" asks for the company "Nordlicht"; the name may be empty.
Query ParseName(std::string_view said);

// "mobile", "work", "home" or "other", as in "auf seinem Handy", "im Büro" and "daheim"; empty for no such words.
std::string ParseLabel(std::string_view said);

// "+49 (0)30 – 23125/114" is "+493023125114"; empty for what cannot be dialled.
std::string CleanNumber(std::string_view number);

// What may be shown of a number: "…114".
std::string Masked(std::string_view number);

// Which number of the contact is meant. `label` comes from ParseLabel; empty for any.
Callee PickNumber(Contact contact, std::string_view label);

}  // namespace kesp::calls
