/*
 * Maps the kind of a failure to one sentence for the user, passed through L. The detail never
 * becomes part of it.
 */
#include "windows/updates/UpdateFailure.h"

#include "foundation/text/L10n.h"

QString UpdateFailure::sentence() const
{
    switch (kind) {
    case Kind::Unavailable:
        return L("This copy of Quorvane cannot update itself.");
    case Kind::Download:
        return L("The download failed. Check your internet connection.");
    case Kind::Feed:
        return L("The list of updates cannot be read.");
    case Kind::Length:
        return L("The download is incomplete.");
    case Kind::Signature:
        return L("The download does not have a valid signature.");
    case Kind::Content:
        return L("The download holds something other than Quorvane.");
    case Kind::DoesNotRun:
        return L("The new version does not run on this computer.");
    case Kind::Version:
        return L("The download is not the version that was offered.");
    case Kind::Writing:
        return L("The new files could not be written. The disk may be full.");
    }
    // Reached only by a value outside the enumeration. The switch has no default, so a compiler
    // that warns of unhandled cases points out a newly added kind.
    return {};
}
