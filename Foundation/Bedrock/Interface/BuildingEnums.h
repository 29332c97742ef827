// Public enumerations of constructions and of heating and cooling loads. The library itself uses none.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define CONSTRUCTION_TYPE_VALUES(VALUE) \
    VALUE(ExteriorWall, 0) \
    VALUE(InteriorWall, 1) \
    VALUE(Slab, 2) \
    VALUE(Roof, 3) \
    VALUE(Ceiling, 4) \
    VALUE(Floor, 5) \
    VALUE(Door, 6) \
    VALUE(ExteriorWindow, 7) \
    VALUE(InteriorWindow, 8) \
    VALUE(Skylight, 9) \
    VALUE(NoOfConstructionTypes, 10)
// Defines the kinds of building parts and the inputs of load calculations as numbered, named
// values. Each list is expanded twice, into the enumerators and into the switch that finds their
// names, so one new row serves both, and a number used twice in a list does not compile.
// NoOfConstructionTypes is 10, the count of the kinds 0 to 9; a kind added before it must move it.
// As it has a name, Enum::isValid accepts it, and code that takes a real kind must exclude it
// itself. HVACLoadScheduleType starts at -1, so a zero-initialised value means Occupancy and not
// NoSchedule.
PUBLIC_ENUM(ConstructionType, CONSTRUCTION_TYPE_VALUES)
#undef CONSTRUCTION_TYPE_VALUES

#define HVAC_LOAD_AIR_VOLUME_CALCULATION_TYPE_VALUES(VALUE) \
    VALUE(ConstantVolume, 0) \
    VALUE(VariableVolume, 1)
PUBLIC_ENUM(HVACLoadAirVolumeCalculationType, HVAC_LOAD_AIR_VOLUME_CALCULATION_TYPE_VALUES)
#undef HVAC_LOAD_AIR_VOLUME_CALCULATION_TYPE_VALUES

#define HVAC_LOAD_AREA_CONSTRUCTION_WEIGHT_VALUES(VALUE) \
    VALUE(Light, 0) \
    VALUE(Medium, 1) \
    VALUE(Heavy, 2)
PUBLIC_ENUM(HVACLoadAreaConstructionWeight, HVAC_LOAD_AREA_CONSTRUCTION_WEIGHT_VALUES)
#undef HVAC_LOAD_AREA_CONSTRUCTION_WEIGHT_VALUES

#define HVAC_LOAD_CONSTRUCTION_CLASS_VALUES(VALUE) \
    VALUE(LooseConstruction, 0) \
    VALUE(MediumConstruction, 1) \
    VALUE(TightConstruction, 2) \
    VALUE(NoneConstruction, 3)
PUBLIC_ENUM(HVACLoadConstructionClass, HVAC_LOAD_CONSTRUCTION_CLASS_VALUES)
#undef HVAC_LOAD_CONSTRUCTION_CLASS_VALUES

#define HVAC_LOAD_LOADS_REPORT_TYPE_VALUES(VALUE) \
    VALUE(NoReport, 0) \
    VALUE(SimpleReport, 1) \
    VALUE(StandardReport, 2) \
    VALUE(DetailedReport, 3)
PUBLIC_ENUM(HVACLoadLoadsReportType, HVAC_LOAD_LOADS_REPORT_TYPE_VALUES)
#undef HVAC_LOAD_LOADS_REPORT_TYPE_VALUES

#define HVAC_LOAD_PEOPLE_ACTIVITY_VALUES(VALUE) \
    VALUE(SeatedAtTheater, 0) \
    VALUE(SeatedAtTheaterNight, 1) \
    VALUE(SeatedLightWork, 2) \
    VALUE(ModeratelyActiveOfficeWork, 3) \
    VALUE(StandingLightWorkWalking, 4) \
    VALUE(WalkingStanding, 5) \
    VALUE(SedentaryWork, 6) \
    VALUE(LightBenchWork, 7) \
    VALUE(ModerateDancing, 8) \
    VALUE(LightMachineWork, 9) \
    VALUE(HeavyWork, 10) \
    VALUE(HeavyMachineWrok, 11) \
    VALUE(Athletics, 12)
PUBLIC_ENUM(HVACLoadPeopleActivity, HVAC_LOAD_PEOPLE_ACTIVITY_VALUES)
#undef HVAC_LOAD_PEOPLE_ACTIVITY_VALUES

#define HVAC_LOAD_SCHEDULE_TYPE_VALUES(VALUE) \
    VALUE(NoSchedule, -1) \
    VALUE(Occupancy, 0) \
    VALUE(Lighting, 1) \
    VALUE(Power, 2)
PUBLIC_ENUM(HVACLoadScheduleType, HVAC_LOAD_SCHEDULE_TYPE_VALUES)
#undef HVAC_LOAD_SCHEDULE_TYPE_VALUES
// clang-format on
