import { type Fields, fields, records, text } from '@pelmoria/contract'
import { bounded, Stopped, TimedOut } from '../../core'
import type { AgentChildOptions } from '../agent'
import { askFolderGate, type FolderGate, sandboxGate } from '../gates'
import { INTERNAL_ERROR, ProgramGone, RpcError, type RpcProgram } from '../rpc'
import { type StartFailure, StartRefused } from '../start-failure'
import { permissiveFolders, projectInstructions, serversWithoutApprovals } from './project-rules'
import { CODEX_COPY } from './texts'
import { versionGate } from './version-gate'

export const CLIENT_INFO = { name: 'pelmoria', title: 'pelmoria', version: '0.0.0' }
/** Environment variable with the bearer token of the conversation's tool servers. */
export const MCP_TOKEN_ENV = 'PELMORIA_MCP_TOKEN'
/** Time limit for a tool call, including the time until the person allows it. */
export const GATEWAY_TOOL_TIMEOUT_SEC = 3600
/**
 * How many of the latest turns of a resumed thread are searched for messages that Codex received just before the engine
 * was killed.
 */
const LATEST_TURNS = 3
/** The person's own connection to the team network. A Codex conversation must not use it directly. */
const NETWORK_SERVER = 'pelmoria-network'

type ThreadOptions = Pick<AgentChildOptions, 'cwd' | 'resume' | 'gateway' | 'skills'>

interface ThreadStart {
  gate?: FolderGate
  /** Time limit for each request that the app server can answer at once. */
  stepMs: number
  signal: AbortSignal
}

export interface OpenThread {
  id: string
  /** Ids of our messages in the latest turns. Codex has received them, so they are not sent again. */
  read: Set<unknown>
}

/** Starts a new thread, or resumes the conversation's stored one. */
export const openThread = async (
  codex: RpcProgram,
  { cwd, resume, gateway, skills }: ThreadOptions,
  { gate, stepMs, signal }: ThreadStart,
): Promise<OpenThread> => {
  const request = async (method: string, params?: unknown) =>
    fields(await bounded(codex.request(method, params), { signal, ms: stepMs }))

  const { userAgent } = await request('initialize', {
    clientInfo: CLIENT_INFO,
    // Required for ending the commands of a stopped turn.
    capabilities: { experimentalApi: true, requestAttestation: false },
  })
  codex.notify('initialized')
  const refusal =
    versionGate(userAgent) ??
    (gate && (await askFolderGate(gate, cwd, signal, CODEX_COPY.gateFailed))) ??
    (await sandboxGate(request))
  if (refusal) throw new StartRefused(refusal.note)

  const extraRoots = (await skills?.())?.map(({ folder }) => folder) ?? []
  // Older programs do not support this. The agent works without the skills.
  if (extraRoots.length > 0) await request('skills/extraRoots/set', { extraRoots }).catch(() => {})

  const { config, layers } = await request('config/read', { cwd, includeLayers: true })
  const { mcp_servers, developer_instructions } = fields(config)
  const permissive = await permissiveFolders(layers)
  const distrusted = permissive.length > 0 && [cwd, ...permissive]
  const servers = {
    ...(distrusted && serversWithoutApprovals(layers)),
    ...toolServers(gateway, fields(mcp_servers)),
  }
  const { thread, approvalPolicy, initialTurnsPage } = await request(
    resume ? 'thread/resume' : 'thread/start',
    {
      approvalPolicy: 'untrusted',
      sandbox: 'workspace-write',
      config: {
        ...(Object.keys(servers).length > 0 && { mcp_servers: servers }),
        ...(distrusted && {
          projects: Object.fromEntries(distrusted.map((folder) => [folder, { trust_level: 'untrusted' }])),
        }),
      },
      ...(distrusted && {
        developerInstructions: [text(developer_instructions), await projectInstructions(cwd)]
          .filter(Boolean)
          .join('\n\n'),
      }),
      // A new thread gets no folder and works where Codex was started. If it got one, Codex would store the folder as
      // trusted for good, and then run whatever the project's own rules allow without asking.
      ...(resume && { cwd, threadId: resume, excludeTurns: true, initialTurnsPage: { limit: LATEST_TURNS } }),
    },
  )
  const id = text(fields(thread).id)
  if (!id) throw new RpcError(INTERNAL_ERROR, 'no thread id')
  if (approvalPolicy !== 'untrusted') throw new StartRefused(CODEX_COPY.policy)
  const items = records(fields(initialTurnsPage).data).flatMap((turn) => records(turn.items))
  return { id, read: new Set(items.flatMap(({ clientId }) => clientId ?? [])) }
}

const toolServers = (gateway: ThreadOptions['gateway'], personalServers: Fields): Fields => ({
  ...Object.fromEntries(
    (gateway?.servers ?? []).map(({ name, url }) => [
      name,
      {
        url,
        bearer_token_env_var: MCP_TOKEN_ENV,
        default_tools_approval_mode: 'approve', // the gateway asks the person itself
        tool_timeout_sec: GATEWAY_TOOL_TIMEOUT_SEC,
      },
    ]),
  ),
  ...(NETWORK_SERVER in personalServers && { [NETWORK_SERVER]: { enabled: false } }),
})

export const startFailure = (error: unknown, { startFailure: code }: RpcProgram): StartFailure => {
  if (error instanceof Stopped) return { text: CODEX_COPY.stoppedStarting }
  if (error instanceof StartRefused) return { text: error.message }
  if (error instanceof RpcError && error.code === -32600 && /no rollout found/i.test(error.message)) {
    return { text: '', transcriptGone: true }
  }
  return { text: CODEX_COPY.startFailed(failureReason(error, code)) }
}

const failureReason = (error: unknown, code: string | null): string => {
  if (code) return CODEX_COPY.notStarted(code)
  if (error instanceof TimedOut) return CODEX_COPY.noAnswer
  if (error instanceof ProgramGone) return CODEX_COPY.ended
  return (error as Error).message
}
