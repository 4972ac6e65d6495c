#pragma once

void pmrStringInitString(); // sets number formats and the unit base; call once, at start
