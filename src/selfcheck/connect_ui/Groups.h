#pragma once

// The groups of the three suites of Connect's user interface, by file.

namespace ConnectTestsC {

// HotkeyTargets.cpp
void ancestry();
void declaration();

// HotkeyPresses.cpp
void routerBasics();
void routerAsk();
void routerCascade();
void routerReview();
void routerLog();

// HotkeyWakes.cpp
void routerWake();

// Consent.cpp
void consentQueue();
void consentPanelStrings();

}

namespace ConnectTestsPill {

// PillControls.cpp
void model();
void visibility();
void actions();
void voice();
void noControlsFlag();

// PillLook.cpp
void panel();
void placement();
void look();

}

namespace ConnectTestsConnections {

// Catalogue.cpp
void resolver();
void othersFolded();
void catalog();

// CatalogueWakes.cpp
void templateURL();
void connectOnlyWake();
void templateHotkeyWake();

// Connections.cpp
void coolDown();
void pane();

// ConnectionsThroughServer.cpp
void connectThroughServer();
void preapprovalRule();
void preapprovalThroughServer();

// ClientInstances.cpp
void instanceNames();
void instanceThroughServer();
void instanceStore();
void instanceURL();
void instanceConnect();

// ConnectionsInSettings.cpp
void window();
void width();
void scrolling();

}
