import type { EngineClient, MethodName, MethodParams } from '@pelmoria/contract'

/** What only a person does: a screen that nobody looks at goes on reading and watching. */
const ACTS: ReadonlySet<MethodName> = new Set([
  'zun.send',
  'session.send',
  'session.create',
  'approval.decide',
  'turn.interrupt',
  'session.interrupt',
])

/** Where the person is, as far as their last act tells. */
export class Whereabouts {
  /** At a phone or another PC, whatever this PC's window still shows. */
  away = false

  /** The engine for those who call it from there, or from this PC. */
  engineFor<Engine extends Pick<EngineClient, 'call'>>(engine: Engine, away: boolean): Engine {
    return {
      ...engine,
      call: (method: MethodName, params: MethodParams<MethodName>) => {
        if (ACTS.has(method)) this.away = away
        return engine.call(method, params)
      },
    }
  }
}
