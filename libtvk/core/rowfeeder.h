#pragma once

// Fills the row buffer of a load that InitializeReadBlock has accepted and hands over each full row. Its
// destructor closes the rows, also after an error.
class RowFeeder {
public:
    RowFeeder(_ld_fileio* context, _ld_info& info);
    ~RowFeeder() { ExitReadBlock(context_, paletteKind_, paletteBits_, palette_); }
    RowFeeder(const RowFeeder&) = delete;
    RowFeeder& operator=(const RowFeeder&) = delete;

    // The palette must outlive the feeder.
    void setPalette(int kind, int bits, const void* palette)
    {
        paletteKind_ = kind;
        paletteBits_ = bits;
        palette_ = palette;
    }

    // No more rows are wanted: all have come, or the caller has stopped the load.
    bool done() const { return rowsLeft_ == 0; }
    // Bytes that are missing in the present row.
    int room() const { return rowBytes_ - used_; }

    // These two run on into the next row.
    void put(const void* data, size_t size);
    void fill(unsigned char value, size_t count);
    // Hands over the present row; what was not put into it is 0.
    void endRow();

    // What the pipeline answered, or tvkReadError when rows are missing.
    short result() const { return stop_ ? stop_ : rowsLeft_ ? short(tvkReadError) : short(tvkOk); }

private:
    _ld_fileio* context_;
    unsigned char* buffer_;
    int rowBytes_;
    int used_ = 0;
    int rowsLeft_;
    short stop_ = 0;
    int paletteKind_ = 0;
    int paletteBits_ = 0;
    const void* palette_ = nullptr;
};
