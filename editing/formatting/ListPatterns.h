// Where a list of one level gets its other levels from. The gallery lies in a room above, and answers here.
#pragma once

class TAutoList;

// A list whose levels all have bullets, or all numbers; null when there is none. Unset, the first level is repeated.
inline const TAutoList* (*FindMultilevelPattern)(bool bullets) = nullptr;
