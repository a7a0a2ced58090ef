#pragma once

// Fills the row buffer of a load that InitializeReadBlock has accepted and hands over each row. Its
// destructor hands over what an unfinished row holds and closes the rows, also after an error.
class RowFeeder {
public:
    RowFeeder(_ld_fileio* context, const _ld_info& info);
    ~RowFeeder();
    RowFeeder(const RowFeeder&) = delete;
    RowFeeder& operator=(const RowFeeder&) = delete;

    // The palette must outlive the feeder.
    void setPalette(int kind, int bits, const void* palette)
    {
        paletteKind_ = kind;
        paletteBits_ = bits;
        palette_ = palette;
    }
    // The file holds its rows in this order instead of from the first to the last.
    void setOrder(std::vector<int> rows) { order_ = std::move(rows); }

    // No more rows are wanted: all have come, or the caller has stopped the load.
    bool done() const { return rowsLeft_ == 0; }
    // Bytes that the present row has, and that are missing in it.
    int used() const { return used_; }
    int room() const { return rowBytes_ - used_; }

    // These run on into the next row. Where rows end by themselves, put no more than room() and call endRow.
    void put(const void* data, size_t size)
    {
        if (size >= size_t(room()))
            return putAcross(static_cast<const unsigned char*>(data), size);
        memcpy(buffer_ + used_, data, size);
        used_ += int(size);
    }
    void put(ByteReader& in, size_t size);  // fewer when the file ends before
    void fill(unsigned char value, size_t count)
    {
        if (count >= size_t(room()))
            return repeat(&value, 1, count);
        memset(buffer_ + used_, value, count);
        used_ += int(count);
    }
    void repeat(const void* pixel, size_t size, size_t count);

    // Hands over the present row; what was not put into it is 0.
    void endRow();
    // The file says that nothing more comes: the rest of the picture is 0.
    void endPicture();

    // What the pipeline answered, or tvkReadError when rows are missing.
    short result() const { return stop_ ? stop_ : rowsLeft_ ? short(tvkReadError) : short(tvkOk); }

private:
    void putAcross(const unsigned char* data, size_t size);

    _ld_fileio* context_;
    unsigned char* buffer_;
    int rowBytes_;
    int used_ = 0;
    int rows_, rowsLeft_;
    std::vector<int> order_;
    short stop_ = 0;
    int paletteKind_ = 0;
    int paletteBits_ = 0;
    const void* palette_ = nullptr;
};
