#pragma once

#include "uia/AppModule.h"

// The program: starts its libraries one on top of the other and ends them in reverse.
class MainModule : public ZA::UIA::AppModule {
public:
    bool Init() override;
    void Deinit(bool initResult) override;
};
