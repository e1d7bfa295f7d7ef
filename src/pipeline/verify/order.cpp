/*
 * Fixes which checks there are and in which order they stand, in one table for content and one for
 * captures. The entries differ in signature, and each is stored as the matching alternative of
 * Check. A check sees the scene as the ones before it left it, so moving an entry can change
 * results without any error.
 */
#include "pipeline/verify/order.h"

#include "pipeline/verify/calls.h"
#include "pipeline/verify/captures.h"
#include "pipeline/verify/coding.h"
#include "pipeline/verify/corrections.h"
#include "pipeline/verify/devices.h"
#include "pipeline/verify/dictation.h"
#include "pipeline/verify/enumeration.h"
#include "pipeline/verify/events.h"
#include "pipeline/verify/intended.h"
#include "pipeline/verify/messages.h"
#include "pipeline/verify/plausibility.h"
#include "pipeline/verify/shared.h"
#include "pipeline/verify/times.h"
#include "pipeline/verify/titles.h"
#include "pipeline/verify/web.h"
#include "pipeline/verify/whole.h"
#include "pipeline/verify/wording.h"

namespace kesp::pipeline::verify {
namespace {

// MessageFromVerb comes before MessageChecks, so that a message it makes gets its recipient and
// text checked too. InsideMessage follows both, because it compares other intents with the
// messages' text.
constexpr Check kContent[] = {
    Empty,         Noise,         Cancelled,      DeletesTodos,  Enumeration,   MessageFromVerb, Coordination,
    Possessive,    MessageChecks, InsideMessage,  EventDetails,  CallInCapture, FindCorrections, Superseded,
    Corrected,     Truncated,     WebChecks,      CoderChecks,   EventQuestion, BodyCopy,        CommandTitle,
    PriorityTitle, Companions,    Invitation,     UtteranceTime, TimeRepair,    TitleTime,       Deadline,
    Intended,      Licensed,      LicensedCall,   Vague,         EventTarget,   Assignee,        Hedged,
    AnswerRequest, DeviceChecks,  GuardDictation,
};

constexpr Check kCaptures[] = {
    LostBeginning,
    GoesOn,
    CapturedTwice,
    NeedPhrase,
};

}  // namespace

// The spans own nothing and rely on the static arrays above. Being const, they are visible to
// other files only through the extern declarations in the header.
const std::span<const Check> kContentOrder = kContent;
const std::span<const Check> kCaptureOrder = kCaptures;

}  // namespace kesp::pipeline::verify
