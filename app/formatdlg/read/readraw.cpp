/*
 * Edits how an image without a header is to be read. The chosen depth drives the rest: changing it
 * refills the list of channel types, and a new type in turn enables or disables the two order
 * controls. Depth, type and interleaving are loaded and stored in one step, because a type can be
 * selected only after its depth has filled the list.
 */
#include <QCoreApplication>

#include "app/formatdlg/read/readpanels.h"
#include "ui_readraw.h"

namespace {

enum Depth { bits8, bits16, bits24, bits32, bits48, bits64 };  // in combo box order

// Indexed by Depth and by the position in cbBits, so all three must keep the same order.
const int depths[] = {8, 16, 24, 32, 48, 64};

// The reader's codes for the channel types.
enum ChannelType { rgb = 0, bgr, rgba, abgr, argb, cmy, cmyk, rgb555, rgb565, grey = 10 };

// A type is offered only at the depths in its row: at 24 bits the list holds RGB, BGR and CMY.
const struct {
    ChannelType type;
    const char* name;
    std::vector<Depth> depths;
} channelTypes[] = {
    {grey, QT_TRANSLATE_NOOP("DlgReadRaw", "Greyscale"), {bits8, bits16, bits32}},
    {rgb565, "5:6:5", {bits16}},
    {rgb555, "5:5:5", {bits16}},
    {rgb, "RGB", {bits24, bits48}},
    {bgr, "BGR", {bits24, bits48}},
    {cmy, "CMY", {bits24, bits48}},
    {rgba, "RGBA", {bits32, bits64}},
    {abgr, "ABGR", {bits32, bits64}},
    {argb, "ARGB", {bits32, bits64}},
    {cmyk, "CMYK", {bits32, bits64}},
};

class DlgReadRaw : public DlgReadSettingsPanel {
public:
    DlgReadRaw()
    {
        ui.setupUi(this);
        const auto indexChanged = QOverload<int>::of(&QComboBox::currentIndexChanged);
        connect(ui.cbBits, indexChanged, this, &DlgReadRaw::listChannelTypes);
        connect(ui.cbType, indexChanged, this, &DlgReadRaw::enableOrders);
        // The signals are already connected, so filling the list also sets the first state of the
        // order controls.
        listChannelTypes();

        bind(&TVKLoadSettings::RAWWidth, ui.sbWidth);
        bind(&TVKLoadSettings::RAWHeight, ui.sbHeight);
        bind(&TVKLoadSettings::RAWOffset, ui.sbOffset);
        bind([this](const TVKLoadSettings& record) { showChannels(record); },
             [this](TVKLoadSettings& record) { takeChannels(record); });
        bind(&TVKLoadSettings::byteOrder, ui.cbByte);
    }

private:
    void listChannelTypes()
    {
        const auto depth = Depth(ui.cbBits->currentIndex());
        ui.cbType->clear();
        for (const auto& row : channelTypes) {
            if (std::find(row.depths.begin(), row.depths.end(), depth) != row.depths.end())
                ui.cbType->addItem(QCoreApplication::translate("DlgReadRaw", row.name), row.type);
        }
    }

    void enableOrders()
    {
        const int depth = ui.cbBits->currentIndex();
        const bool isGrey = ui.cbType->currentData() == grey;
        // The colour types at 16 bits are packed into one word, so channels can be stored apart
        // only from 24 bits up.
        ui.cbInterleaved->setEnabled(depth >= bits24 && !isGrey);
        // Byte order matters where a unit spans several bytes: 48 bits are three channels of 16,
        // but RGBA at 32 bits has one byte per channel.
        const bool hasWords =
            depth == bits16 || (depth == bits32 && isGrey) || depth == bits48 || depth == bits64;
        ui.lByte->setEnabled(hasWords);
        ui.cbByte->setEnabled(hasWords);
    }

    void showChannels(const TVKLoadSettings& record)
    {
        const auto depth = std::find(std::begin(depths), std::end(depths), record.RAWBpp);
        // A change here refills cbType, so it must come before findData. A RAWBpp of 48 selects
        // position 4; a value not in depths falls back to 8 bits.
        ui.cbBits->setCurrentIndex(depth == std::end(depths) ? bits8 : int(depth - depths));
        setMainValue(ui.cbType, ui.cbType->findData(record.channelType));
        ui.cbInterleaved->setChecked(record.channelOrder == 0);
    }

    void takeChannels(TVKLoadSettings& record) const
    {
        record.RAWBpp = depths[ui.cbBits->currentIndex()];
        record.channelType = ui.cbType->currentData().toInt();
        record.channelOrder = ui.cbInterleaved->isChecked() ? 0 : 1;
    }

    Ui::DlgReadRaw ui;
};

}  // namespace

DlgReadSettingsPanel* createReadRawPanel()
{
    return new DlgReadRaw;
}
