#include "setup/SetupMakers.h"

SetupMakers& SetupMakers::Get() {
    static SetupMakers makers;
    return makers;
}
