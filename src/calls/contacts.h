// Where phone numbers come from. A source file of the last room can add a source of its own, which the calls file then
// names by its "kind":
//
//   const calls::ContactPlugin kMine("mine", [](const json::Value& entry) -> Result<std::shared_ptr<ContactSource>> {
//     return std::make_shared<MyContacts>(entry["file"].TextOrEmpty());
//   });
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/plugin.h"

namespace kesp::calls {

struct Number {
  std::string label;  // "mobile", "work", "home", or as its source calls it
  std::string number;
  bool preferred = false;
};
const json::Table& JsonTable(const Number*);

struct Contact {
  std::string source;  // the name of the source that knows it
  std::string id;      // there
  std::string name;
  std::string org;  // the organisation
  bool company = false;
  std::vector<Number> numbers;
  bool doubtful = false;  // somebody else may have been meant

  std::string Ref() const;    // "directory:anna": finds it again
  std::string Label() const;  // "Anna Berg (Druckerei)"
};
const json::Table& JsonTable(const Contact*);

struct Query {
  std::string name;
  bool company = false;  // a company is wanted, and nobody who works there
};

// All operations may be called from many requests at once. The context holds the request.
class ContactSource {
 public:
  virtual ~ContactSource() = default;

  virtual std::string Name() const = 0;  // without a colon

  // Who may be meant. They need not have their numbers yet.
  virtual Result<std::vector<Contact>> Search(const Context& ctx, const Query& query) = 0;

  virtual Result<Contact> Get(const Context& ctx, std::string_view id) = 0;
};

// Takes the source's whole entry of the calls file.
using ContactFactory = std::function<Result<std::shared_ptr<ContactSource>>(const json::Value& entry)>;
using ContactPlugin = Plugin<ContactFactory>;

}  // namespace kesp::calls
