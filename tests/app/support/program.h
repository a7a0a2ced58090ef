// Runs the application's start-up code, with default settings, once for a whole test program.
#pragma once

#include "app/main/startup.h"
#include "tests/app/support/application.h"

class ProgramEnvironment : public testing::Environment {
    void SetUp() override { m_startup = std::make_unique<Startup>(QCoreApplication::arguments()); }
    void TearDown() override { m_startup.reset(); }

    std::unique_ptr<Startup> m_startup;
};

static testing::Environment* const programEnvironment =
    testing::AddGlobalTestEnvironment(new ProgramEnvironment);
