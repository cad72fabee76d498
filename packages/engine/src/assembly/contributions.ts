import { OwnTools } from '../approvals'
import type { AppServer, Area, PermissionHooks, SessionHooks } from '../area'
import { isAway } from '../core'
import { APP_SERVER_ROUTE } from '../tool-servers'

const SERVER_ORDER = Object.keys(APP_SERVER_ROUTE)

/**
 * The tool servers and hooks of all areas. `runAreas` fills it after all areas are created, so an area may read it only
 * when it is called, not while it is created.
 */
export class Contributions {
  /** Has only the hooks that an area provides. */
  readonly permissionHooks: PermissionHooks = {}
  private readonly servers: AppServer[] = []
  private readonly hooks: Partial<SessionHooks>[] = []

  constructor(private readonly ownTools = new OwnTools()) {}

  /** In the order of `APP_SERVER_ROUTE`. */
  get toolServers(): readonly AppServer[] {
    return this.servers
  }

  readonly sessionHooks: SessionHooks = {
    turnEnded: (conversation, end) => this.callEach((hooks) => hooks.turnEnded?.(conversation, end)),
    backgroundReported: (conversation, end) =>
      this.callEach((hooks) => hooks.backgroundReported?.(conversation, end)),
    handedOver: (from, to) => this.callEach((hooks) => hooks.handedOver?.(from, to)),
    startedOver: (key) => this.callEach((hooks) => hooks.startedOver?.(key)),
    sessionRemoving: (key) => this.callEach((hooks) => hooks.sessionRemoving?.(key)),
    sessionRemoved: (key) => this.callEach((hooks) => hooks.sessionRemoved?.(key)),
    projectRemoving: (id) => this.callEach((hooks) => hooks.projectRemoving?.(id)),
    projectKept: (id) => this.callEach((hooks) => hooks.projectKept?.(id)),
    forgetConversation: (key) => this.callEach((hooks) => hooks.forgetConversation?.(key)),
    threadsBusy: (key) => this.hooks.some((hooks) => hooks.threadsBusy?.(key)),
    // Do not call the hooks if the folder's drive is unreachable: several of them read the folder, and the turn fails
    // anyway.
    forAi: (original, conversation) =>
      isAway(conversation.cwd)
        ? original
        : this.hooks.reduce((text, hooks) => hooks.forAi?.(text, conversation) ?? text, original),
  }

  add({ toolServers = [], sessionHooks, permissionHooks = {} }: Area): void {
    for (const server of toolServers) {
      if (this.servers.some(({ name }) => name === server.name)) {
        throw new Error(`tool server defined twice: ${server.name}`)
      }
      this.servers.push(server)
      this.ownTools.add(server.name, server.tools)
    }
    this.servers.sort((a, b) => SERVER_ORDER.indexOf(a.name) - SERVER_ORDER.indexOf(b.name))

    if (sessionHooks) this.hooks.push(sessionHooks)

    for (const [name, hook] of Object.entries(permissionHooks)) {
      if (hook === undefined) continue
      if (name in this.permissionHooks) throw new Error(`permission hook defined twice: ${name}`)
      Object.assign(this.permissionHooks, { [name]: hook })
    }
  }

  /** Calls the hooks of every area, even after one has thrown. Then throws the first error. */
  private callEach(call: (hooks: Partial<SessionHooks>) => void): void {
    const failures: unknown[] = []
    for (const hooks of this.hooks) {
      try {
        call(hooks)
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }
}
