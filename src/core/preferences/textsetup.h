#pragma once

void pmrStringInitString(); // number formats and unit base, once at start
