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

    NamedWidget widget(bool (*isWanted)(const QWidget*));
    QString place(const QWidget* widget);
    QString file();
    Step click(const NamedWidget& widget);
    Step answerFileDialog();
    Step changeFile();
    Step dropFiles();
    Step filledIn(Step step);
    Step choose();

    std::mt19937 m_chance;
    QHash<QString, int> m_uses;  // of the widgets
    QString m_last;              // kind of the last step
    int m_stepsInDialog = 0;
    QList<Step> m_plan;  // the rest of a habit
    QString m_place;     // where its next field lies
};
