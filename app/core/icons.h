// The program's own icons: "ICONS:NAME.svg", and ":/pexolt/Resources/NAME.svg" in forms.
#pragma once

void initIcons();  // before the first one is used
