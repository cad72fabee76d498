import type { EngineClient } from '@pelmoria/contract'
import { type EventHub, type HandlerTable, mergeHandlers } from '../core'
import type { Area } from './area'
import type { Engine } from './engine'
import type { EngineCore } from './engine-core'
import { runSteps } from './run-steps'

/** Joins the areas to one engine. They start in their order and stop in the reverse one. */
export const runAreas = (
  { db, log, pcId }: EngineCore,
  events: EventHub,
  areas: readonly Area[],
): Pick<Engine, 'call' | 'onEvent' | 'start' | 'stop'> => {
  for (const { onEvent } of areas) if (onEvent) events.onEvent(onEvent)
  let ending = false
  return {
    call: callWith(mergeHandlers(areas.flatMap(({ methods = [] }) => methods))),
    onEvent: events.onEvent,
    async start() {
      log('engine.start', null, { pcId })
      for (const area of areas) {
        if (ending) return // Nobody would end what starts after its own stop.
        await area.start?.()
      }
    },
    stop() {
      ending = true
      return runSteps([
        ...areas.toReversed().map((area) => () => area.stop?.()),
        () => log('engine.stop', null, {}),
        () => events.close(),
        () => db.close(),
      ])
    },
  }
}

/** Names and params may come from any page or phone: each handler looks at what it gets. */
const callWith = (methods: HandlerTable): EngineClient['call'] =>
  async function call(method, params) {
    const handler = methods.get(method)
    if (!handler) throw new Error(`unknown method: ${String(method)}`)
    return handler(params as never) as never
  }
