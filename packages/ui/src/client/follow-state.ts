import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { withoutOverlap } from './without-overlap'

type Edit<State> = (state: State) => State

export interface StateSource<State> {
  /** The state until the first answer. */
  known: State
  /** Loads the state; it may build on the known one. On failure the known one stays. */
  ask: (known: State, client: EngineClient) => Promise<State>
  /** Returns the same object when the event changes nothing. */
  apply: (state: State, event: EngineEvent) => State
  /** Whether the state must be loaded again, because the event does not say what has changed. */
  changes?: (event: EngineEvent) => boolean
}

export interface FollowedState<State> {
  /** Resolves once the state is at least as new as this call. */
  reload: () => Promise<void>
  /** Applies a change that this page made, in the same way as one from an event. */
  change: (edit: Edit<State>) => void
}

/**
 * Loads a state from the engine and keeps it current with events, until `stop`. An answer may be older than the events
 * that arrived during the call, so they are applied to it again. Only one call runs at a time, since an answer may be
 * long.
 */
export const followState = <State>(
  client: EngineClient,
  { known, ask, apply, changes }: StateSource<State>,
  show: (state: State) => void,
): FollowedState<State> & { stop: () => void } => {
  let state = known
  let stopped = false
  /** The changes since the running call began. */
  let editsDuringLoad: Edit<State>[] | undefined

  const set = (after: State) => {
    if (stopped || after === state) return
    state = after
    show(after)
  }
  const change = (edit: Edit<State>) => {
    editsDuringLoad?.push(edit)
    set(edit(state))
  }
  const load = withoutOverlap(async () => {
    if (stopped) return
    const since: Edit<State>[] = []
    editsDuringLoad = since
    // On failure the known state stays.
    await ask(state, client).then(
      (answer) => set(since.reduce((after, edit) => edit(after), answer)),
      () => {},
    )
    editsDuringLoad = undefined
  })
  const reload = () => load('') // one id for all calls, since there is only one state

  const unsubscribe = client.onEvent((event) => {
    change((now) => apply(now, event))
    if (changes?.(event)) reload()
  })
  reload()
  return {
    reload,
    change,
    stop: () => {
      stopped = true
      unsubscribe()
    },
  }
}
