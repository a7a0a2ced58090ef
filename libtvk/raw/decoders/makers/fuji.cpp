// Fuji's sensors whose cells are turned by 45 degrees, read straight into their upright places.
#include <vector>

#include "libtvk/raw/raw.h"

void RAW::fuji_load_raw()
{
    require(fuji_diagonal > 0);
    allocate_mosaic();
    std::vector<uint16_t> cells(fuji_layout ? fuji_diagonal : 2 * fuji_diagonal);
    for (int row = 0; row < raw_height; ++row) {
        seek(data_offset + 2 * (int64_t(top_margin + row) * raw_width + left_margin));
        read_shorts(cells.data(), cells.size());
        unfold_diagonal_row(row, cells.data());
        poll();
    }
}
