// The name by which this library signs its statuses and trace lines.
#pragma once

inline constexpr char componentName[] = "kvmrxu";
