// The effects that only call an operation.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/effect.h"

void addMiscRows(ActionRegistry& actions)
{
    ActionRows rows(actions, ProcessBase::Misc);
}
