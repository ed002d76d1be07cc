// Instruments answer the program's search from their own address, which a firewall takes for a stranger's: their port
// has to be open. Only an installation for everybody can see to that. Knows ufw and firewalld; Debian has neither on.
#pragma once

#include <QString>

// Empty, or the advice for the operator when a firewall is on and the port couldn't be opened.
QString OpenFirewall();
void CloseFirewall();
