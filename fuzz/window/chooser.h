// Makes up what the user does next. The same seed and the same window give the same steps.
#pragma once

#include <QHash>
#include <random>

#include "fuzz/window/steps.h"

class Chooser {
public:
    explicit Chooser(unsigned seed) : m_chance(seed) {}

    Step next();

private:
    int below(int count) { return int(m_chance() % unsigned(count)); }
    template <typename List>
    QString oneOf(const List& list)
    {
        return list[below(int(std::size(list)))];
    }

    QString widget();
    QString place(const QString& widget);
    QString file();
    Step answerFileDialog();
    Step changeFile();
    Step dropFiles();

    std::mt19937 m_chance;
    QHash<QString, int> m_uses;  // of the widgets
    int m_stepsInDialog = 0;
};
