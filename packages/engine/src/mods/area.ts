import type { AccountStore } from '../accounts'
import type { Area } from '../area'
import type { Core } from '../core'
import type { Harness } from '../harness'
import type { Conversation, SessionManager } from '../sessions'
import { type DataSourceDeps, ModDataSources } from './data/data-sources'
import { modMethods } from './methods'
import { ModService, type ModServiceDeps } from './mod-service'
import { ReservedCommands } from './reserved-commands'

interface ModsNeeds
  extends Omit<ModServiceDeps, keyof Core | 'reserved' | 'sources'>,
    Omit<DataSourceDeps, keyof Core> {
  sessions: Pick<SessionManager, 'sessions' | 'existing'>
  userConfigDir: string
  accounts: Pick<AccountStore, 'rows'>
  harness: Pick<Harness, 'dir'>
}

/** Mods: small views and slash commands from plain files. They run only after the person has approved them. */
export const modsArea = (core: Core, needs: ModsNeeds) => {
  const { home, sessions, userConfigDir, accounts, harness } = needs
  const reserved = new ReservedCommands({
    ...core,
    home,
    conversations: () => sessions.sessions,
    configDirs: () => [userConfigDir, ...accounts.rows().map(({ dir }) => dir)],
    pluginDir: () => harness.dir,
  })
  const sources = new ModDataSources({ ...needs, clock: core.clock })
  const service = new ModService({ ...core, ...needs, reserved, sources })
  return {
    reservedCommands: (conversation: Conversation) => reserved.of(conversation.cwd, conversation),
    methods: [modMethods(service, sessions)],
    sessionHooks: { forgetConversation: (key) => service.forget(key) },
    stop: () => service.stop(),
  } satisfies Area & { reservedCommands(conversation: Conversation): Set<string> }
}
