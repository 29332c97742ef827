// A property that holds a date and a time of day. The status of a COleDateTime is not kept.
#pragma once

#include "Bedrock/Properties/Assets/APropertyOf.h"
#include "Platform/Values/OleDateTime.h"

class APropertyTime : public APropertyOf<double> {
public:
    PROPERTY_VALUE_CLASS(APropertyTime, Time)

    explicit APropertyTime(const AString& name = defaultName,
                           COleDateTime value = COleDateTime::GetCurrentTime())
        : APropertyOf(name, value.m_dt) {}

    bool isEqual(const AProperty& other) const override; // less than half a second apart
    bool write(AStorage& storage) const override;
    bool read(AStorage& storage) override;

    COleDateTime getValue() const { return m_value; }
    void setValueInternal(COleDateTime value) { m_value = value.m_dt; }
};
