import { OwnTools } from '../approvals'
import type { AppServer, Area, PermissionHooks, SessionHooks } from '../area'
import { isAway } from '../core'
import { APP_SERVER_ROUTE } from '../tool-servers'

const SERVER_ORDER = Object.keys(APP_SERVER_ROUTE)

/**
 * The tool servers and hooks of all areas. It is empty until `runAreas` fills it, so the areas that it is given to
 * read it when they are called, not when they are built.
 */
export class Contributions {
  /** A hook that no area gives is absent. */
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
    // Several look at the conversation's folder. While that is away, the turn fails anyway.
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

  /** Calls every area, also after one has thrown, and then throws the first error. */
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
