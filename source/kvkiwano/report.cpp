#include "kvkiwano/component.h"
