/*
 * Stores levels by field, not by channel: each key holds one number per set, separated by commas.
 * eachKey() pairs keys with fields for both directions, so reading and writing cannot drift apart.
 */
#include "app/convert/actions/map/levelparams.h"

namespace {

template <class Visit>
void eachKey(const Visit& visit)
{
    visit("in_low", &ChannelLevels::inLow);
    visit("in_high", &ChannelLevels::inHigh);
    visit("out_low", &ChannelLevels::outLow);
    visit("out_high", &ChannelLevels::outHigh);
    visit("gamma", &ChannelLevels::gamma);
}

// The type of the field selects this overload or the next.
void parse(const QString& text, int& number)
{
    number = text.toInt();
}

void parse(const QString& text, double& number)
{
    number = text.toDouble();
}

}  // namespace

LevelSets readLevels(const ParamList& params)
{
    LevelSets sets;
    eachKey([&](const char* key, auto field) {
        const QStringList parts = params[key].toString().split(',', Qt::SkipEmptyParts);
        // Sets without a number keep their initial value, and surplus numbers are ignored.
        for (int i = 0; i < std::min(parts.size(), int(sets.size())); ++i)
            parse(parts[i], sets[size_t(i)].*field);
    });
    return sets;
}

void writeLevels(const LevelSets& sets, ParamList& params)
{
    eachKey([&](const char* key, auto field) {
        QString text;
        for (const ChannelLevels& set : sets)
            text += QString::number(set.*field) + ',';
        params[key] = text;
    });
}
