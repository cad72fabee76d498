/*
 * Lists, adds, removes and logs in to the person's tool servers, and reports the assistant's
 * connections. Adding and removing go through `runChange`, which runs the Claude program and, on
 * exit code 0, announces the change and answers with a new list. A login picks its server from
 * that same list, and then has the assistant reconnect to it. The handlers keep no state of their
 * own.
 */
import type { MethodResult, Project, ToolServerMethods } from '@pelmoria/contract'
import type { AccountStore } from '../accounts'
import type { Emit, Handlers, Log } from '../core'
import type { RunResult } from '../process'
import { addArgs, checkScope, removeArgs } from './added-server-args'
import { listAddedServers } from './claude-config'
import type { McpLogin } from './mcp-login'
import { MCP_COPY } from './texts'

const SHOWN_ERROR = 300

type Connections = Pick<MethodResult<'zun.connections'>, 'servers' | 'settled'>

interface ToolServerDeps {
  /** The path of the Claude program's global configuration. */
  configFile: string
  projects: { list(): Project[]; get(id: string): Project | undefined }
  accounts: Pick<AccountStore, 'view'>
  /** The conversation whose agent can use the person's servers. */
  assistant: {
    readonly cwd: string
    readonly accountId: string | null
    readonly accountDir: string
    liveConnections(): Promise<(Connections & { accountId: string | null; at: number }) | null>
    reconnectMcp(server: string): Promise<void>
  }
  runClaude(args: string[], folder: string): Promise<RunResult>
  login: Pick<McpLogin, 'login'>
  emit: Emit
  log: Log
}

export const toolServerMethods = (deps: ToolServerDeps): Handlers<ToolServerMethods> => {
  const { configFile, projects, accounts, assistant, emit, log } = deps

  // A null id skips the lookup, and the label and the masked address are all that is passed on
  // from the account's view.
  const accountLabels = (id: string | null) => {
    const view = id === null ? null : accounts.view(id)
    return view && { label: view.label, emailMasked: view.emailMasked }
  }

  const list = () => ({
    servers: listAddedServers(configFile, projects.list()),
    account: accountLabels(assistant.accountId),
  })

  /**
   * The folder in which the Claude program has to run to change a server. It stores the servers of a project under the
   * project's folder.
   */
  const folderFor = (scope: 'user' | 'local', projectId: unknown): string => {
    if (scope === 'user') return assistant.cwd
    // An id that is not a string ends in the same error as an unknown one.
    const project = typeof projectId === 'string' && projects.get(projectId)
    if (!project) throw new Error('project_not_found')
    return project.dir
  }

  const runChange = async (
    kind: 'mcp.add' | 'mcp.remove',
    { name, scope, folder }: { name: string; scope: 'user' | 'local'; folder: string },
    args: string[],
  ) => {
    const { code, stdout, stderr } = await deps.runClaude(args, folder)
    // Logged before the check of the code, so a refused change leaves an entry too.
    log(kind, null, { name, scope, code })
    // `code` is null if the program has reached its time limit.
    if (code !== 0) throw new Error(MCP_COPY.refused((stderr.trim() || stdout.trim()).slice(0, SHOWN_ERROR)))
    emit({ type: 'project.changed' })
    return list()
  }

  return {
    'mcp.list': list,
    'mcp.add': async ({ projectId, ...server }) => {
      const scope = checkScope(server.scope)
      // An unknown project throws here, before the Claude program is started.
      const folder = folderFor(scope, projectId)
      return runChange('mcp.add', { name: server.name, scope, folder }, addArgs(scope, server))
    },
    'mcp.remove': async ({ name, projectId, ...server }) => {
      const scope = checkScope(server.scope)
      const args = removeArgs(scope, name)
      return runChange('mcp.remove', { name, scope, folder: folderFor(scope, projectId) }, args)
    },
    'mcp.login': async ({ name, projectId }) => {
      // One name can stand for several servers. If "x" exists for project p1 and for all projects,
      // a request with p1 gets the project's server, and one with p2 or without a project gets the
      // general one.
      const named = list().servers.filter((server) => server.name === name)
      const server =
        named.find((one) => one.projectId !== null && one.projectId === projectId) ??
        named.find((one) => one.projectId === null)
      if (!server) throw new Error(MCP_COPY.notRemote(name))
      try {
        // The folder follows from the server that was found, not from the request, whose project
        // may differ when the general server was chosen.
        await deps.login.login(server, folderFor(server.scope, server.projectId), assistant.accountDir)
      } catch (error) {
        log('mcp.login', null, { name, error: String(error) })
        throw error
      }
      log('mcp.login', null, { name })
      // If this rejects, the request fails without the event below, although the login itself is
      // done.
      await assistant.reconnectMcp(name)
      emit({ type: 'zun.connections' })
      return { ok: true }
    },
    'zun.connections': async () => {
      // The account comes from this result, not from `assistant.accountId`, so it belongs to the
      // servers listed with it.
      const known = await assistant.liveConnections()
      return {
        account: accountLabels(known?.accountId ?? null),
        checkedAt: known?.at ?? null,
        servers: known?.servers ?? null,
        settled: known?.settled ?? false,
      }
    },
  }
}
