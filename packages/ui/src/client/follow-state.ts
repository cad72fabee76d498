import type { EngineClient, EngineEvent } from '@pelmoria/contract'

type Edit<State> = (state: State) => State

export interface StateSource<State> {
  /** Stands until the first answer. */
  known: State
  /** May build on what is known. When it fails, that stays. */
  ask: (known: State, client: EngineClient) => Promise<State>
  /** Gives the same state when the event tells nothing new. */
  apply: (state: State, event: EngineEvent) => State
  /** Whether the event does not say what has changed, so that the engine must be asked again. */
  changes?: (event: EngineEvent) => boolean
}

export interface FollowedState<State> {
  /** Ends once the state is as new as this call. */
  reload: () => Promise<void>
  /** Makes a change of the page's own, which counts like an event. */
  change: (edit: Edit<State>) => void
}

/**
 * Asks the engine for a state and keeps it current with events, until `stop`. An answer may be older than the events that
 * came while it was on its way, so they are applied to it again. One question at a time: an answer may be long.
 */
export const followState = <State>(
  client: EngineClient,
  { known, ask, apply, changes }: StateSource<State>,
  show: (state: State) => void,
): FollowedState<State> & { stop: () => void } => {
  let state = known
  let stopped = false
  let asking: Promise<void> | undefined
  let next: Promise<void> | undefined
  /** What came since the question that has no answer yet. */
  let news: Edit<State>[] = []

  const set = (after: State) => {
    if (stopped || after === state) return
    state = after
    show(after)
  }
  const change = (edit: Edit<State>) => {
    if (asking) news.push(edit)
    set(edit(state))
  }
  const answered = (answer: State) => set(news.reduce((after, edit) => edit(after), answer))
  const reload = (): Promise<void> => {
    if (stopped) return Promise.resolve()
    if (asking) {
      next ??= asking.then(() => {
        next = undefined
        return reload()
      })
      return next
    }
    news = []
    asking = ask(state, client)
      .then(answered, () => {}) // what is known stays
      .finally(() => {
        asking = undefined
      })
    return asking
  }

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
