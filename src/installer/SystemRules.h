// Two rules of the system stand in the program's way. Instruments answer its search from their own address, which a
// firewall takes for a stranger's: their port has to be open. And the trigger box is root's alone. Only an installation
// for everybody can change that. Knows ufw and firewalld; Debian has neither on.
#pragma once

#include <QString>

// Empty, or advice for the operator about what couldn't be changed.
QString AddSystemRules();
void RemoveSystemRules();

// The rule for the trigger box has a file of its own. One that is there already may be an administrator's, and stays.
bool AddBoxRule(const QString& file);  // false: not written
void RemoveBoxRule(const QString& file);
