#include "Bedrock/Mux/Objects/MuxObject.h"

#include "Bedrock/Mux/Objects/MuxOwner.h"

UINT Mux::MuxObject::getTemplateSlot() const { return m_selfOwner ? m_selfOwner->templateSlot() : 0; }
