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
  /** Event listeners and hooks are called in this order. */
  areas: Record<string, Area>
  /** Called before each method. A returned promise is awaited; if it rejects, the method fails. */
  before?(method: string, params: unknown): Promise<void> | undefined
  /** Each step is awaited. If one fails, the rest is skipped. */
  start: readonly Step[]
  /** Each step is awaited. If one fails, the rest still runs. */
  stop: readonly Step[]
}

/** Combines the areas into one engine. */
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
    call: createCall(mergeHandlers(areas.flatMap(({ methods = [] }) => methods)), assembly.before),
    onEvent: events.onEvent,
    async start() {
      log('engine.start', null, { pcId })
      for (const step of start) {
        if (stopping) return // the stop steps have already begun, so nothing started now would be stopped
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

/** Throws if an area's `start` or `stop` is missing from the lists. */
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

/** Names and params may come from any page or phone, so each handler checks its params. */
const createCall = (methods: HandlerTable, before: Assembly['before']): EngineClient['call'] =>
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
