// Moves complete outputs to their names, and has sources go.
//
// No picture is lost: a source is replaced or deleted only after everything in it has been written.
#pragma once

#include "app/convert/convertplan.h"

class ConvertListener;

class OutputCommit {
public:
    OutputCommit(const ConvertJob& job, ConvertPlan& plan, ConvertListener& listener)
        : m_job(job), m_plan(plan), m_listener(listener)
    {
    }

    // Takes the output over if it has to wait until all pages of its source have been read.
    void commit(const ConvertItem& item, std::unique_ptr<SafeWrite>& output);
    // To be called once for each source, after its last output.
    void finishSource(ConvertSource& source, bool isStopped);

private:
    void commitOutput(ConvertSource& source, OutputName name, SafeWrite& output);
    void makeWay(ConvertSource& source, OutputName& name, SafeWrite& output);
    short moveIntoPlace(OutputName& name, SafeWrite& output, QStringList& sideFiles);
    bool prepareReplacement(ConvertSource& source, SafeWrite& output, bool toTrash);
    bool moveToFreeName(OutputName& name, SafeWrite& output);
    void disposeOfSource(const ConvertSource& source);

    const ConvertJob& m_job;
    ConvertPlan& m_plan;
    ConvertListener& m_listener;
};
