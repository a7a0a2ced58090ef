// The changes of tones and colours that only call an operation.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/tone.h"

void addMapRows(ActionRegistry& actions)
{
    ActionRows rows(actions, ProcessBase::Map);
}
