/*
 * Holds one table of respellings, built on the first call and handed out by constant reference, so
 * all callers share it.
 */
#include "reading/speech/BrandSay.h"

const std::map<QString, std::map<QString, QString>>& BrandSay::apple()
{
    static const std::map<QString, std::map<QString, QString>> says {
        { "Quorvane",
            {
                { "en", "Quor-vane" },
                { "ja", "クオーヴェイン" },
                { "ko", "쿼르베인" },
                { "de", "Kuorwehn" },
                { "fr", "Couorveine" },
            } },
    };
    return says;
}
