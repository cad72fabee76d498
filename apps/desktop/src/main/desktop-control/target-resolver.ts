import { type Fields, fields, text, texts } from '@pelmoria/contract'
import { batchSteps, commandReads, type DesktopTarget, dangerousKeys } from '@pelmoria/engine'
import type { AgentDesktopUpstream } from './agent-desktop-upstream'
import {
  CLICK_LIKE,
  comboOf,
  isGiven,
  launchesWithExtras,
  namesTarget,
  needsTarget,
  strayField,
  systemTarget,
  systemTargetOf,
  takesWholeDisplay,
  writesFile,
} from './commands'
import { isApp } from './desktop-view'
import type { Listing } from './listing'
import { dangerousName, isPasteName, isTerminalApp, pastes, typesChars, typesText } from './risks'
import { type SnapshotMemory, snapshotIdOf } from './snapshot-memory'
import { NOTES, REFUSALS } from './texts'
import { envelopeOf } from './upstream-results'

const REF_FIELDS = ['ref_id', 'root', 'from', 'to', 'element']
const POINT = /^\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*$/

/** Refuses a call. The message is written for the agent. */
export class Refusal extends Error {}

interface ResolverDeps {
  upstream: Pick<AgentDesktopUpstream, 'call'>
  listing: Listing
  snapshots: SnapshotMemory
  secretOnClipboard(): boolean
  /** The input fields of a command's tool; undefined if there is no such tool. */
  fieldsOf(command: string): string[] | undefined
}

/** Finds the applications on which a command would act. */
export class TargetResolver {
  constructor(private readonly deps: ResolverDeps) {}

  /**
   * The applications and system parts on which the command would act. Throws a `Refusal` for a command that may not run
   * even with an approval.
   */
  async resolve(command: string, args: Fields): Promise<DesktopTarget[]> {
    if (command === 'batch') return this.resolveBatch(args)
    if (command === 'clipboard_get') this.refuseSecretOnClipboard()

    const named = [...(await this.resolveRefs(command, args)), ...(await this.resolveNames(command, args))]
    const targets = launchesWithExtras(command, args) ? named.map((target) => askEveryTime(target)) : named
    targets.push(...(await this.resolvePoints(command, args)))
    if (takesWholeDisplay(command, args)) {
      const own = (await this.deps.listing.view()).ownVisible()
      if (own) return [own]
      targets.push(systemTarget('screen'))
    }
    if (writesFile(command, args)) targets.push(askEveryTime(systemTarget('files')))
    const system = systemTargetOf(command)
    if (system && (targets.length === 0 || /^clipboard_|notification/.test(command))) targets.push(system)
    if (targets.length === 0 && needsTarget(command, args)) targets.push(await this.focusedApp(command))

    const combo = comboOf(command, args) ?? ''
    if (typesChars(combo)) throw new Refusal(REFUSALS.useType)
    if (pastes(combo)) await this.refuseUnsafePaste(targets.find(isApp))
    return dedupe(targets.map((target) => withNote(target, command, args)))
  }

  private async resolveBatch(input: Fields): Promise<DesktopTarget[]> {
    const steps = batchSteps(input)
    if (steps?.some(({ command }) => command === 'clipboard_get')) this.refuseSecretOnClipboard()
    if (!steps || steps.some(({ command }) => command === 'batch')) throw new Refusal(REFUSALS.badBatch)
    const targets: DesktopTarget[] = []
    for (const { command, args } of steps) {
      // An earlier step can move the focus, so no step may depend on the focused window.
      if (needsTarget(command, args) && !namesTarget(args)) throw new Refusal(REFUSALS.batchUnnamed(command))
      // No schema validates the steps. A step whose target is in an unknown field would act on the focused window,
      // which may be ours.
      const stray = strayField(args, this.deps.fieldsOf(command))
      if (stray) throw new Refusal(REFUSALS.strayField(command, stray))
      const clicked = CLICK_LIKE.has(command) ? this.deps.snapshots.find(text(args.ref_id) ?? '') : undefined
      if (typesText(comboOf(command, args) ?? '') || isPasteName(clicked?.element?.name)) {
        throw new Refusal(REFUSALS.batchTyping)
      }
      if (takesWholeDisplay(command, args)) throw new Refusal(REFUSALS.batchScreen)
      targets.push(...(await this.resolve(command, args)))
    }
    return dedupe(targets)
  }

  private async resolveRefs(command: string, args: Fields): Promise<DesktopTarget[]> {
    const targets: DesktopTarget[] = []
    for (const field of REF_FIELDS) {
      const ref = text(args[field])
      if (ref === undefined) continue
      if (!snapshotIdOf(ref)) throw new Refusal(REFUSALS.badRef(ref))
      const found = this.deps.snapshots.find(ref)
      if (!found) throw new Refusal(REFUSALS.unknownRef(ref))
      const { target, element } = found
      if (field === 'ref_id' && (command === 'type' || command === 'set_value')) {
        if (!element) throw new Refusal(REFUSALS.unknownRef(ref))
        if (element.secure) throw new Refusal(REFUSALS.secure)
      }
      const clicks = field === 'ref_id' && CLICK_LIKE.has(command)
      if (clicks && isPasteName(element?.name)) await this.refuseUnsafePaste(target)
      const name = (command === 'select' && text(args.value)) || element?.name
      targets.push(
        clicks && (!element || dangerousName(name)) ? askEveryTime(target, NOTES.danger(name)) : target,
      )
    }
    return targets
  }

  /** The applications named by a window's id, a window's title or their own name. */
  private async resolveNames(command: string, args: Fields): Promise<DesktopTarget[]> {
    const id = text(args.window_id)
    const title = (command === 'focus_window' && text(args.title)) || ''
    const wanted = title.trim().toLowerCase()
    const app = text(args.app)?.trim()
    if (!id && !wanted && !app) return []

    const view = await this.deps.listing.view()
    const targets: DesktopTarget[] = []
    if (id) {
      const target = view.ofWindowId(id)
      if (!target) throw new Refusal(REFUSALS.noWindow(id))
      targets.push(target)
    }
    if (wanted) {
      const titled = view.windows.filter((window) => window.title.toLowerCase().includes(wanted))
      if (titled.length === 0) throw new Refusal(REFUSALS.noTitle(title))
      targets.push(...titled.map((window) => view.ofWindow(window)))
    }
    if (app) targets.push(view.appNamed(app))
    return targets
  }

  private async resolvePoints(
    command: string,
    { xy, from_xy, to_xy, x, y }: Fields,
  ): Promise<DesktopTarget[]> {
    const wheel = command === 'mouse_wheel' && isGiven(x) && isGiven(y) ? `${x},${y}` : undefined
    const targets: DesktopTarget[] = []
    for (const point of texts([xy, from_xy, to_xy, wheel])) {
      const numbers = POINT.exec(point)
      if (!numbers) throw new Refusal(REFUSALS.badPoint(point))
      targets.push((await this.deps.listing.view()).atPoint(Number(numbers[1]), Number(numbers[2])))
    }
    return targets
  }

  private async focusedApp(command: string): Promise<DesktopTarget> {
    const view = await this.deps.listing.view()
    const window = view.windows.find(({ focused }) => focused)
    const target = window && view.ofWindow(window)
    if (!target || target.self) throw new Refusal(REFUSALS.noTarget(command))
    return target
  }

  private refuseSecretOnClipboard(): void {
    if (this.deps.secretOnClipboard()) throw new Refusal(REFUSALS.secretClipboard)
  }

  /** Refuses unless it is certain that the application has no focused password field. */
  private async refuseUnsafePaste(target: DesktopTarget | undefined): Promise<void> {
    this.refuseSecretOnClipboard() // after a paste, a snapshot could read the secret
    if (!target) throw new Refusal(REFUSALS.focusUnknown)
    if (target.self) throw new Refusal(REFUSALS.self)
    const view = await this.deps.listing.view({ force: true })
    const apps = view.apps.filter((app) => {
      const { key, self } = view.targetOf(app)
      return key === target.key && !self
    })
    if (!apps[0]) throw new Refusal(REFUSALS.focusUnknown)

    const windows = view.windows.filter(
      ({ pid, accessible }) => accessible && apps.some((app) => app.pid === pid),
    )
    const scopes = windows.length > 0 ? windows.map(({ id }) => ({ window_id: id })) : [{ app: apps[0].name }]
    for (const scope of scopes) {
      const result = await this.deps.upstream.call(
        'desktop_find',
        { ...scope, states: ['focused'], first: true },
        false,
      )
      const { ok, data } = envelopeOf(result)
      if (result.isError || ok !== true) throw new Refusal(REFUSALS.focusUnknown)
      if (texts(fields(fields(data).match).states).includes('secure'))
        throw new Refusal(REFUSALS.secureFocused)
    }
  }
}

/** Marks the target so that an approval for it is never remembered. */
const askEveryTime = (target: DesktopTarget, note = target.note): DesktopTarget => ({
  ...target,
  once: true,
  ...(note && { note }),
})

/** Marks the target if the command is dangerous, with the reason for the approval card. */
const withNote = (target: DesktopTarget, command: string, args: Fields): DesktopTarget => {
  const combo = comboOf(command, args) ?? ''
  const action = text(args.action)
  if (dangerousKeys(combo)) return askEveryTime(target, NOTES.key(combo))
  if (command === 'close_app' && args.force === true) return askEveryTime(target, NOTES.force)
  if (command === 'notification_action' && dangerousName(action))
    return askEveryTime(target, NOTES.danger(action))
  if (isTerminalApp(target) && !commandReads(command, args)) return askEveryTime(target, NOTES.terminal)
  return target
}

/** Merges targets with the same key. The result has the marks of all of them and the first note. */
const dedupe = (targets: DesktopTarget[]): DesktopTarget[] => {
  const byKey = new Map<string, DesktopTarget>()
  // A mark or note that a target lacks is absent, not undefined, so the spread keeps the other's.
  for (const target of targets) byKey.set(target.key, { ...target, ...byKey.get(target.key) })
  return [...byKey.values()]
}
