/*
 * Implements JSON objects as one vector ordered by key, so that lookups are binary searches and
 * two objects compare equal whatever order their members were given in. The constructor sets up
 * this order, and Set and Remove keep it. Where something is missing or of another kind, the
 * reading functions refer to shared empty values, so that chains such as value["a"]["b"] need no
 * checks between.
 */
#include "base/json.h"

#include <algorithm>

namespace kesp::json {

Object::Object(std::initializer_list<Member> members) : Object(std::vector<Member>(members)) {}

Object::Object(std::vector<Member> members) : members_(std::move(members)) {
  // Stable, because the next step relies on equal keys still standing in the order in which they
  // were given.
  if (!std::ranges::is_sorted(members_, {}, &Member::first)) std::ranges::stable_sort(members_, {}, &Member::first);
  // From the back, so that the last of several stays.
  const auto same = [](const Member& a, const Member& b) { return a.first == b.first; };
  // Going backwards, unique gathers the members that stay at the vector's end, and base() points
  // to the first of them: of a:1, a:2, b:3 it leaves a:2, b:3.
  members_.erase(members_.begin(), std::unique(members_.rbegin(), members_.rend(), same).base());
}

// The pointer leads into the vector; adding or removing a member may make it invalid.
const Value* Object::Find(std::string_view key) const {
  const auto member = std::ranges::lower_bound(members_, key, {}, &Member::first);
  return member != members_.end() && member->first == key ? &member->second : nullptr;
}

void Object::Set(std::string key, Value value) {
  const auto member = std::ranges::lower_bound(members_, key, {}, &Member::first);
  if (member != members_.end() && member->first == key) {
    member->second = std::move(value);
  } else {
    members_.emplace(member, std::move(key), std::move(value));
  }
}

void Object::Remove(std::string_view key) {
  const auto member = std::ranges::lower_bound(members_, key, {}, &Member::first);
  if (member != members_.end() && member->first == key) members_.erase(member);
}

size_t Object::size() const { return members_.size(); }
bool Object::empty() const { return members_.empty(); }
std::vector<Member>::const_iterator Object::begin() const { return members_.begin(); }
std::vector<Member>::const_iterator Object::end() const { return members_.end(); }

bool Object::operator==(const Object& other) const { return members_ == other.members_; }

const Value& Object::operator[](std::string_view key) const {
  // Never deleted, so that references to it hold even while static objects are destroyed at exit.
  static const Value* const null = new Value;
  const Value* value = Find(key);
  return value != nullptr ? *value : *null;
}

const std::string& Value::TextOrEmpty() const {
  static const std::string* const empty = new std::string;
  const std::string* text = Text();
  return text != nullptr ? *text : *empty;
}

const Array& Value::ListOrEmpty() const {
  static const Array* const empty = new Array;
  const Array* list = List();
  return list != nullptr ? *list : *empty;
}

// Inside Value the bare name Object means the member function, so the type needs its namespace.
const json::Object& Value::ObjectOrEmpty() const {
  static const json::Object* const empty = new json::Object;
  const json::Object* object = Object();
  return object != nullptr ? *object : *empty;
}

const Value& Value::operator[](std::string_view key) const { return ObjectOrEmpty()[key]; }

// Records and values meet in their text, so that both ways keep the same rules.
Value RecordToValue(const Table& table, const void* record) {
  return Parse(WriteRecord(table, record, Indent::kNone)).value_or(Value());
}

// A floating 2.0 is written with its point, so an integer field refuses it here just as it does in
// a text.
Result<> RecordFromValue(const Table& table, void* record, const Value& value) {
  return ReadRecord(table, record, Write(value), Rest::kRefused);
}

}  // namespace kesp::json
