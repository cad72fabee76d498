import type { EngineClient } from '@pelmoria/contract'
import type { Area } from '../area'
import { type Core, type EventHub, type HandlerTable, knownTrouble, mergeHandlers } from '../core'
import type { Contributions } from './contributions'
import type { Engine } from './engine'
import { runSteps } from './run-steps'

type Step = () => unknown

interface Assembly {
  events: EventHub
  contributions: Contributions
  /** Listeners and hooks are called in this order. */
  areas: Record<string, Area>
  /** Comes before each method. What it gives is awaited, and its failure is the call's. */
  before?(method: string, params: unknown): Promise<void> | undefined
  /** Each step is awaited. A failure skips the rest. */
  start: readonly Step[]
  /** Each step is awaited. The rest runs after a failure too. */
  stop: readonly Step[]
}

/** Joins the areas to one engine. */
export const runAreas = (
  { db, writes, log, pcId }: Core,
  assembly: Assembly,
): Pick<Engine, 'call' | 'onEvent' | 'start' | 'stop' | 'workingAlone'> => {
  const { events, contributions, start, stop } = assembly
  checkOrders(assembly)
  const areas = Object.values(assembly.areas)
  for (const area of areas) {
    contributions.add(area)
    if (area.onEvent) events.onEvent(area.onEvent)
  }
  let stopping = false
  return {
    call: callWith(mergeHandlers(areas.flatMap(({ methods = [] }) => methods)), assembly.before),
    onEvent: events.onEvent,
    async start() {
      log('engine.start', null, { pcId })
      for (const step of start) {
        if (stopping) return // Nothing would stop what starts after its own stop.
        await step()
      }
    },
    workingAlone: () => areas.some((area) => area.workingAlone?.()),
    stop() {
      stopping = true
      return runSteps([
        ...stop,
        () => writes.stop(),
        () => log('engine.stop', null, {}),
        () => events.close(),
        () => db.close(),
      ])
    },
  }
}

/** Fails for an area that would never be started, or never stopped. */
const checkOrders = (assembly: Assembly): void => {
  for (const [name, area] of Object.entries(assembly.areas)) {
    for (const order of ['start', 'stop'] as const) {
      const step = area[order]
      if (step && !assembly[order].includes(step)) {
        throw new Error(`${name}.${order} is missing from the ${order} order`)
      }
    }
  }
}

/** Names and params may come from any page or phone: each handler checks what it gets. */
const callWith = (methods: HandlerTable, before: Assembly['before']): EngineClient['call'] =>
  async function call(method, params) {
    const handler = methods.get(method)
    if (!handler) throw new Error(`unknown method: ${String(method)}`)
    try {
      const waits = before?.(method, params)
      if (waits) await waits
      return (await handler(params as never)) as never
    } catch (error) {
      const trouble = knownTrouble(error)
      throw trouble ? new Error(trouble, { cause: error }) : error
    }
  }
