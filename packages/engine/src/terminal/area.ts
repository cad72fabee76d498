/*
 * Puts the terminal feature together for the engine. The app's methods, the agent's tool server
 * and the hooks all work on one `TerminalShells`, so a shell opened on one side is known to the
 * other.
 */
import type { Area } from '../area'
import type { Core } from '../core'
import type { SessionManager } from '../sessions'
import { isOwn } from '../tool-servers'
import { terminalMethods } from './methods'
import type { SpawnPty } from './pty'
import { TerminalShells } from './terminal-shells'
import { TERMINAL_SERVER, terminalMcpFor } from './tools'

interface TerminalNeeds {
  sessions: Pick<SessionManager, 'existing'>
  spawnPty?: SpawnPty
}

/** The interactive shells of a conversation, which the person and the agent both use. */
export const terminalArea = ({ emit, clock }: Core, { sessions, spawnPty }: TerminalNeeds) => {
  const shells = new TerminalShells({ emit, clock, spawnPty })
  return {
    methods: [terminalMethods(shells, (key) => sessions.existing(key).cwd)],
    toolServers: [
      {
        ...TERMINAL_SERVER,
        tool: 'terminal',
        // Without `spawnPty` the agent is not offered the tools, though the app's methods stay
        // registered.
        available: (kind) => isOwn(kind) && spawnPty !== undefined,
        // The folder is passed as a function, so it is read when it is needed and not fixed when
        // the server is created.
        server: (conversation) => terminalMcpFor(shells, conversation.key, () => conversation.cwd),
      },
    ],
    sessionHooks: { forgetConversation: (key) => shells.close(key) },
    permissionHooks: {
      terminalFolders: (key) => shells.folders(key),
      terminalHolder: (key) => shells.holder(key),
    },
    workingAlone: () => shells.working,
    stop: () => shells.stopAll(),
  } satisfies Area
}
