// Whether the web API and the web client are served.
#pragma once

#include "serialization/Fields.h"

struct WebClientOptions : SettingsRecord<WebClientOptions>
{
    bool m_isWebApiEnabled = false;
    bool m_isWebClientEnabled = false;

    FIELDS(m_isWebApiEnabled, m_isWebClientEnabled)

    static const WebClientOptions& defaultValue()
    {
        static const WebClientOptions bothOn = of(true, true);
        return bothOn;
    }
};
