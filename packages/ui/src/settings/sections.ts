import { accountsSection } from './accounts/accounts-section'
import { allowedSection } from './allowed/allowed-section'
import { appsPointer } from './apps-pointer'
import { checksSection } from './checks/checks-section'
import { zunConnectionsSection } from './connections/connections-section'
import { googleSection } from './google/google-section'
import { guideSection } from './guide-section'
import { harnessSection } from './harness/harness-section'
import { mcpServersSection } from './mcp-servers/mcp-servers-section'
import { meetingsSection } from './meetings/meetings-section'
import { modsSection } from './mods/mods-section'
import { networkSection } from './network/network-section'
import { noticesSection } from './notices/notices-section'
import { projectToolsSection } from './project-tools/project-tools-section'
import { remoteSection } from './remote/remote-section'
import { sessionsSection } from './sessions/sessions-section'
import type { SettingsSection } from './settings-section'
import { skillsSection } from './skills/skills-section'
import { updateSection } from './update/update-section'
import { vaultPointer } from './vault-pointer'

/** The cards of the settings, from top to bottom. */
export const SECTIONS: readonly SettingsSection[] = [
  accountsSection,
  zunConnectionsSection,
  googleSection,
  updateSection,
  noticesSection,
  guideSection,
  remoteSection,
  allowedSection,
  vaultPointer,
  networkSection,
  harnessSection,
  sessionsSection,
  projectToolsSection,
  mcpServersSection,
  modsSection,
  skillsSection,
  appsPointer,
  meetingsSection,
  checksSection,
]
