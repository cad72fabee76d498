import type { EngineClient, MethodName, MethodParams } from '@pelmoria/contract'

/**
 * Methods that are called only when a person does something. The others are also called for a screen that nobody looks
 * at.
 */
const ACTS: ReadonlySet<MethodName> = new Set([
  'zun.send',
  'session.send',
  'session.create',
  'approval.decide',
  'turn.interrupt',
  'session.interrupt',
])

/** Tells whether the person is at this PC, by their last action. */
export class Whereabouts {
  /** True when the last action came from a phone or another PC, whatever this PC's window still shows. */
  away = false

  /** Wraps the engine so that the person's actions set `away` to this value. */
  engineSettingAway<Engine extends Pick<EngineClient, 'call'>>(engine: Engine, away: boolean): Engine {
    return {
      ...engine,
      call: (method: MethodName, params: MethodParams<MethodName>) => {
        if (ACTS.has(method)) this.away = away
        return engine.call(method, params)
      },
    }
  }
}
