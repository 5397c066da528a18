// A user who takes time between the steps of a task gets the same from it.
#include "fixtures/taskFlows.h"

using namespace std::chrono_literals;

namespace
{

// What one step after the other brings: each code, and what arrived.
using tCourse = std::vector<std::pair<int32_t, std::vector<double>>>;

tCourse courseOf(const tFlow& flow, std::chrono::nanoseconds pause)
{
    tFlowBench bench(flow, pause);
    tCourse course;
    const auto run = [&](double number) {
        std::vector<double> arrived = bench.run(number);
        course.emplace_back(bench.task.takeCode(), std::move(arrived));
    };
    const auto go = [&](tTestTask& (tTestTask::*step)()) {
        course.emplace_back((bench.next().*step)().takeCode(), std::vector<double>());
    };
    bench.prepare();
    go(&tTestTask::verify);
    go(&tTestTask::reserve);
    go(&tTestTask::commit);
    run(1);
    go(&tTestTask::stop);
    run(2);
    go(&tTestTask::stop);
    go(&tTestTask::unreserve);
    run(3);
    go(&tTestTask::unreserve);
    return course;
}

class PatientUsers : public testing::TestWithParam<tFlow>
{};

}

TEST_P(PatientUsers, getTheSameWithAMinuteBetweenAnyTwoStepsOfATask)
{
    // Chassis that start at a common time have picked it at the commit if the start follows sooner than this.
    const tCourse quick = courseOf(GetParam(), 2s), patient = courseOf(GetParam(), 1min);
    for (size_t step = 0; step < quick.size(); ++step) EXPECT_EQ(quick[step], patient[step]) << "step " << step;
}

INSTANTIATE_TEST_SUITE_P(, PatientUsers, testing::ValuesIn(taskFlows().begin(), taskFlows().end()),
                         testing::PrintToStringParamName());
