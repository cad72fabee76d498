/*
 * Joins the room server, the room worker and the room tools into one area of the engine. The
 * worker exists only with a room server; without one the hooks do nothing and no tool servers are
 * offered. Live events flow to the core as soon as the area is built, while the worker waits for
 * `start`. One abort signal is shared by the worker's naming requests and the room tools, and
 * `stop` triggers it.
 */
import type { AccountStore } from '../accounts'
import type { ApprovalStore, DecideInRoom, SecretPaths } from '../approvals'
import type { Area } from '../area'
import type { Core } from '../core'
import type { ProjectStore } from '../projects'
import type { GithubOAuth } from '../remote'
import type { SessionManager } from '../sessions'
import type { GhApi, GithubRemotes } from '../setup'
import { isOwn } from '../tool-servers'
import { roomLiveMethods, roomMethods } from './methods'
import { nameConversation } from './name-conversation'
import type { RoomServer } from './room-server'
import { ROOM_ANSWER_SERVER, ROOMS_SERVER } from './server-names'
import { answerTools, roomTools } from './tools/declared-tools'
import { repoDir } from './worker/repo-dir'
import { RoomWorker } from './worker/room-worker'

interface RoomsNeeds {
  roomServer?: RoomServer
  sessions: SessionManager
  approvals: ApprovalStore
  projects: ProjectStore
  remotes: GithubRemotes
  secrets: SecretPaths
  accounts: Pick<AccountStore, 'label'>
  gh: Pick<GhApi, 'token'>
  /**
   * Besides reading the token, the worker can report that it was refused, which makes
   * `GithubOAuth` forget it.
   */
  github: Pick<GithubOAuth, 'token' | 'rejected'>
}

/** Team rooms. Without a room server the person counts as signed out. */
export const roomsArea = (core: Core, needs: RoomsNeeds) => {
  const { roomServer: server, secrets } = needs
  const stopListening = server?.live?.onEvent((event) => core.emit({ type: 'rooms.live', event }))
  const stopper = new AbortController()
  const worker = server && createWorker(core, server, needs, stopper.signal)
  const isSecret = (path: string) => secrets.secretPath(path)

  return {
    decide: (...decision) => worker?.decide(...decision),
    relinkGithub: () => worker?.relinkGithub(),
    methods: [roomMethods(server), roomLiveMethods(server)],
    toolServers: worker && [
      {
        name: ROOMS_SERVER,
        tools: roomTools({ home: secrets.paths.home, isSecret }),
        available: isOwn,
        // The tool modules are imported on demand, so they are not loaded until a conversation
        // needs them.
        async server({ cwd }) {
          const { roomsMcpFor } = await import('./tools/room-tools')
          const { home } = secrets.paths
          return roomsMcpFor({ server, cwd, home, isSecret, clock: core.clock, signal: stopper.signal })
        },
      },
      {
        name: ROOM_ANSWER_SERVER,
        tools: answerTools({ isSecret }),
        // Attaching needs a live connection as well as a room conversation, because the files go
        // out through it.
        available: (kind) => kind === 'room' && server.live !== undefined,
        async server(conversation) {
          const { roomAttachMcp } = await import('./tools/attach-tool')
          // A function rather than a value, so the tool sees the live status at the time it asks.
          const filesOn = () => server.live?.status().files === true
          return roomAttachMcp({ conversation, isSecret, filesOn, attach: worker.attach })
        },
      },
    ],
    sessionHooks: {
      // Turns of other kinds of conversations end here too, and the worker must not take them for
      // room answers.
      turnEnded(conversation, end) {
        if (conversation.kind === 'room') worker?.turnEnded(conversation, end)
      },
    },
    onEvent: (event) => worker?.onEvent(event),
    start: () => worker?.start(),
    stop() {
      // Events are cut off and shared work is aborted before the worker stops; its result is
      // returned so that the caller can wait for it.
      stopListening?.()
      stopper.abort()
      return worker?.stop()
    },
  } satisfies Area & { decide: DecideInRoom; relinkGithub(): void }
}

/**
 * Hands the worker small functions instead of the stores, so each lookup reads the present state
 * when it is called.
 */
const createWorker = (core: Core, server: RoomServer, needs: RoomsNeeds, signal: AbortSignal): RoomWorker => {
  const { sessions, approvals, projects, remotes, accounts, gh, github } = needs
  return new RoomWorker(core, {
    server,
    approvals,
    // Returns the conversation without waiting for its name, so a slow or failing room server does
    // not hold up the request.
    room(roomId, folder) {
      const conversation = sessions.room(roomId, folder)
      // If this fails, the conversation keeps its last title, and the next request tries again.
      nameConversation(conversation, roomId, server, signal).catch(() => {})
      return conversation
    },
    session: (key) => sessions.get(key),
    repoDir: (repo) => repoDir(repo, projects, remotes),
    // A conversation without an account id gets no label, and the store is not asked.
    accountLabel: ({ accountId }) => accountId && accounts.label(accountId),
    githubToken: () => gh.token(),
    // A separate source from `githubToken`: this one comes from the device flow's vault and is
    // null when nothing is linked.
    githubAppToken: () => github.token(),
    githubAppTokenRejected: () => github.rejected(),
  })
}
