/*
 * Runs the groups of each suite one after another, in the order listed; each reports through its
 * own checks. Declaring a group in the header is not enough, as it runs only if it is also named
 * here. The lists need one common function type, so a group takes no arguments.
 */
#include "selfcheck/connect_ui/Groups.h"

#include "selfcheck/Suites.h"

void Suites::connectTestsC()
{
    using namespace ConnectTestsC;
    for (const auto group : { ancestry, declaration, routerBasics, routerAsk, routerCascade, routerWake, routerReview,
             routerLog, consentQueue, consentPanelStrings })
        group();
}

void Suites::connectTestsPill()
{
    using namespace ConnectTestsPill;
    for (const auto group : { model, visibility, actions, voice, noControlsFlag, panel, placement, look })
        group();
}

void Suites::connectTestsConnections()
{
    using namespace ConnectTestsConnections;
    for (const auto group : { resolver, othersFolded, catalog, coolDown, templateURL, connectOnlyWake,
             templateHotkeyWake, pane, connectThroughServer, preapprovalRule, preapprovalThroughServer, instanceNames,
             instanceThroughServer, instanceStore, instanceURL, instanceConnect, window, width, scrolling })
        group();
}
