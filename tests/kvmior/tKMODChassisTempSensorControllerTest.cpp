#include "kvmior/tKMODChassisTempSensorController.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"

#include <cmath>

namespace
{

using nKVTDM100::iDeviceTempSensor;
using nKVTDM100::tTempSensor;

struct ChassisTemperatures : testing::Test
{
    void attach(uint8_t sensorCount)
    {
        controller.attach(nKVRTL120::tDriverProxy(rack, status).duplicate(status), sensorCount);
    }

    tTestSimulation simulation;
    const tGUID rack = simulation.addDevice({.name = "rack", .temperatureWords = {0x01F8, 0x0FFF, 0xF190}}).guid;
    nKVMRX100::tKMODChassisTempSensorController controller;
    tVector<tTempSensor> sensors{{.index = 9}};
    tVector<double> degrees{99.0};
    tStatus2 status;
};

TEST_F(ChassisTemperatures, areReadWithOneOperationAndReplaceWhatTheListsHeld)
{
    attach(3);
    controller.getSensors(sensors, status);
    controller.readTemperatures(degrees, status);

    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(degrees, (tVector<double>{31.5, -0.0625, 25.0}));
    EXPECT_EQ(simulation.codes(tRequest::deviceOperation), std::vector{77u});
    ASSERT_EQ(sensors.size(), 3u);
    for (uint32_t i = 0; i < 3; ++i)
    {
        EXPECT_EQ(sensors[i].index, i + 1);
        EXPECT_TRUE(sensors[i].kind == 0 && std::isnan(sensors[i].firstLimit) && std::isnan(sensors[i].secondLimit));
    }
}

TEST_F(ChassisTemperatures, areNoNumbersWhenTheChassisRefuses)
{
    attach(3);
    simulation.refuse(tRequest::deviceOperation, 1, scriptedRefusal);
    controller.readTemperatures(degrees, status);

    EXPECT_EQ(status.code(), scriptedRefusal);
    EXPECT_EQ(degrees.size(), 3u);
    EXPECT_TRUE(std::ranges::all_of(degrees, [](double value) { return std::isnan(value); }));
}

TEST_F(ChassisTemperatures, reportEveryRefusedAllocation)
{
    attach(3);
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        tVector<tTempSensor> sensors;
        tVector<double> degrees;
        controller.getSensors(sensors, status);
        controller.readTemperatures(degrees, status);
        return status.code();
    });
}

TEST_F(ChassisTemperatures, ofAControllerWithoutChassisAreAnError)
{
    const auto byName = newInstanceOf<iDeviceTempSensor>("nKVMIOR::tKMODChassisTempSensorController", status);
    EXPECT_EQ(byName->getInterface(staticGetClass<iDeviceTempSensor>(), status), byName.get());
    EXPECT_EQ(byName->getInterface(staticGetClass<nKVTDM100::iDeviceAttributes>(), status), nullptr);
    byName->getSensors(sensors, status);
    EXPECT_TRUE(sensors.empty());
    EXPECT_EQ(status.code(), 0);

    byName->readTemperatures(degrees, status);
    EXPECT_EQ(status.code(), statuses::missingObject);
}

}
