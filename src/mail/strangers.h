// Mails of strangers who call themselves like somebody whom the user knows.
#pragma once

#include <memory>

#include "mail/provider.h"
#include "people/directory.h"

namespace kesp::mail {

// The mailbox, where senders are marked who have the name of somebody in the directory but none of their addresses.
// Whoever has no address there cannot be told from them.
std::shared_ptr<Provider> WithStrangersMarked(std::shared_ptr<Provider> mailbox, const people::Directory& people);

}  // namespace kesp::mail
