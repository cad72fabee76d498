import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js'
import { type Fields, fields, records, text } from '@pelmoria/contract'
import {
  batchSteps,
  bounded,
  commandReads,
  type DesktopTarget,
  type DesktopTargets,
  desktopCommand,
  type LeasePair,
  type ToolServer,
  toolServer,
  toolText,
} from '@pelmoria/engine'
import type { AgentDesktopUpstream } from './agent-desktop-upstream'
import { needsRealInput } from './commands'
import { isApp } from './desktop-view'
import { inputShape } from './input-shape'
import { Listing } from './listing'
import { SnapshotMemory } from './snapshot-memory'
import { Refusal, TargetResolver } from './target-resolver'
import { INSTRUCTIONS, LEASE_REFUSALS, REFUSALS } from './texts'
import { envelopeOf } from './upstream-results'

const DESKTOP_SERVER = 'pelmoria-desktop'
const PREFIX = 'desktop_'
const BAND_MS = 20_000

interface DesktopControlOptions {
  selfPids(): Promise<ReadonlySet<number>>
  onActing(key: string, appName: string): void
  /**
   * Resolves once the band that announces desktop control is drawn. Its window has the focus while it opens, and would
   * get the keys of an action.
   */
  bandShown(): Promise<void>
  secretOnClipboard(): boolean
  platform?: NodeJS.Platform
}

interface Caller {
  key: string
  lease?: LeasePair
}

/** Offers the control program's tools to conversations, and checks every call. */
export class DesktopControl {
  private tools: Tool[] = []
  private readonly snapshots = new SnapshotMemory()
  private readonly listing: Listing
  private readonly resolver: TargetResolver
  /** The targets of each call at the time of its approval check, by conversation and call id. */
  private readonly targetsAtApproval = new Map<string, Map<string, DesktopTarget[]>>()

  constructor(
    private readonly upstream: Pick<AgentDesktopUpstream, 'list' | 'call'>,
    private readonly options: DesktopControlOptions,
  ) {
    const { selfPids, secretOnClipboard } = options
    this.listing = new Listing(upstream, selfPids)
    this.resolver = new TargetResolver({
      upstream,
      listing: this.listing,
      snapshots: this.snapshots,
      secretOnClipboard,
      fieldsOf: (command) => this.fieldsOf(command),
    })
  }

  /** Loads the control program's tools. */
  async start(): Promise<void> {
    this.tools = (await this.upstream.list()).filter(({ name }) => name.startsWith(PREFIX))
  }

  /** `lease` keeps other conversations from operating the desktop at the same time. */
  mcpFor(key: string, lease?: LeasePair): Promise<ToolServer> | undefined {
    if (this.tools.length === 0) return undefined
    return toolServer(DESKTOP_SERVER, INSTRUCTIONS, ({ tool, z }) =>
      this.tools.map(({ name, description, inputSchema }) =>
        tool(name, description || name, inputShape(z, inputSchema), (input, extra) =>
          this.handle(name, input, (extra as { signal?: AbortSignal }).signal, { key, lease }),
        ),
      ),
    )
  }

  /** The targets of a call, for the approval check. */
  async targets(key: string, tool: string, input: unknown): Promise<DesktopTargets> {
    const command = desktopCommand(tool)
    if (command === null) return { ok: false, message: REFUSALS.notDesktopTool(tool) }
    try {
      const args = this.acceptedInput(command, fields(input))
      const targets = await this.resolver.resolve(command, args)
      const asked = this.targetsAtApproval.get(key) ?? new Map()
      this.targetsAtApproval.set(key, asked.set(this.callId(command, args), targets))
      return { ok: true, targets }
    } catch (error) {
      return { ok: false, message: (error as Error).message }
    }
  }

  /** Forgets the turn's approvals, which no longer hold. */
  turnEnded(key: string): void {
    this.targetsAtApproval.delete(key)
  }

  async handle(
    name: string,
    input: Fields,
    signal: AbortSignal | undefined,
    who: Caller,
  ): Promise<CallToolResult> {
    const command = name.slice(PREFIX.length)
    const lease = commandReads(command, input) ? undefined : who.lease
    const refused = lease?.begin()
    if (refused) return toolText(LEASE_REFUSALS[refused], true)
    try {
      const { targets, result } = await this.run(command, input, signal, { key: who.key, lease }).finally(
        () => lease?.end(),
      )
      if (!result.isError) await this.recordSnapshots(command, input, targets, envelopeOf(result).data)
      return result
    } catch (error) {
      if (error instanceof Refusal) return toolText(error.message, true)
      throw error
    }
  }

  /** `lease` is given only for calls that change something. */
  private async run(command: string, input: Fields, signal: AbortSignal | undefined, { key, lease }: Caller) {
    const { onActing, bandShown, platform = process.platform } = this.options
    // Wait until the band tells the person that an AI controls the desktop. A band that hangs must not block the action
    // for ever. If the call was stopped, it fails below.
    if (lease) await bounded(bandShown(), { signal, ms: BAND_MS }).catch(() => {})
    void this.listing.renew()
    const targets = await this.resolver.resolve(command, input)
    if (targets.some(({ self }) => self)) throw new Refusal(REFUSALS.self)

    // Another application may have come to the front while the approval card was waiting.
    const apps = targets.filter(isApp)
    const approved = this.targetsAtApproval.get(key)?.get(this.callId(command, input))
    const unapproved = approved && apps.find((app) => !approved.some((target) => target.key === app.key))
    if (unapproved) throw new Refusal(REFUSALS.notApproved(unapproved.label))

    const steps = (command === 'batch' && batchSteps(input)) || [{ command }]
    const headed = steps.some((step) => needsRealInput(step.command, platform))
    if (lease && apps[0]) onActing(key, apps[0].label)
    return { targets, result: await this.upstream.call(PREFIX + command, input, headed, signal) }
  }

  /** Remembers the snapshots in a result. Throws if the result shows this application. */
  private async recordSnapshots(
    command: string,
    input: Fields,
    targets: DesktopTarget[],
    data: unknown,
  ): Promise<void> {
    const { results } = fields(data)
    if (command !== 'batch' || !Array.isArray(results)) return this.recordSnapshot(fields(data), targets)
    const steps = batchSteps(input) ?? []
    for (const [index, result] of records(results).entries()) {
      const step = steps[index]
      // The resolver refuses a step whose target is gone, such as a closed window. The step then counts as one without
      // targets.
      const stepTargets =
        step &&
        this.resolver
          .resolve(step.command, step.args)
          .catch((error) => (error instanceof Refusal ? [] : targets))
      await this.recordSnapshot(fields(result.data), (await stepTargets) ?? [])
    }
  }

  private async recordSnapshot(data: Fields, targets: DesktopTarget[]): Promise<void> {
    const id = text(data.snapshot_id)
    if (!id && !data.window && !text(data.app)) return
    // The action is done. Reporting it as failed because of a failed listing would make the agent repeat it.
    const shown = (await this.appShownIn(data, targets).catch(() => undefined)) ?? targets.find(isApp)
    if (shown?.self) throw new Refusal(REFUSALS.self)
    if (id && shown) this.snapshots.remember(id, shown, data)
  }

  private async appShownIn(snapshot: Fields, targets: DesktopTarget[]): Promise<DesktopTarget | undefined> {
    const windowId = text(fields(snapshot.window).id)
    const ofWindow = windowId && (await this.listing.view({ force: true })).ofWindowId(windowId)
    const app = text(snapshot.app)
    if (ofWindow || !app) return ofWindow || undefined
    const named = (await this.listing.view()).appNamed(app)
    // Our windows belong to a browser. If the person's own browser has the same name, `named` is ours, and only the
    // call's target tells which of them it is.
    return targets.find(({ key }) => key === named.key) ?? named
  }

  private fieldsOf(command: string): string[] | undefined {
    const tool = this.tools.find(({ name }) => name === PREFIX + command)
    return tool && Object.keys(tool.inputSchema.properties ?? {})
  }

  /** The input as the tool will get it. Fields that the schema drops must not influence the approval. */
  private acceptedInput(command: string, input: Fields): Fields {
    const names = this.fieldsOf(command)
    return names ? Object.fromEntries(names.map((name) => [name, input[name]])) : input
  }

  /**
   * The key under which the targets that a call had at its approval are found again when it runs. Lists and records are
   * left out, since they name no application.
   */
  private callId(command: string, input: Fields): string {
    const values = Object.values(this.acceptedInput(command, input))
    return JSON.stringify([command, values.map((value) => (typeof value === 'object' ? null : value))])
  }
}
