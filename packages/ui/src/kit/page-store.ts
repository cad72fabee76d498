import { useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react'

/** State that lives outside React, so that its rules run without a page. Each change makes a new record. */
export class PageStore<State extends object> {
  private current: State
  private readonly listeners = new Set<() => void>()

  constructor(first: State) {
    this.current = first
  }

  get state(): State {
    return this.current
  }

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Whether anybody listens, such as a screen that shows it. */
  protected get isFollowed(): boolean {
    return this.listeners.size > 0
  }

  protected set(changes: Partial<State>): void {
    this.current = { ...this.current, ...changes }
    for (const listener of this.listeners) listener()
  }
}

/**
 * What lives outside React, such as a text that is typed. React itself listens only some time after the page has
 * changed, and takes back what is typed into a new field before that.
 */
export const useOutsideState = <Value>(
  subscribe: (changed: () => void) => () => void,
  read: () => Value,
): Value => {
  const [, note] = useState(read)
  const onChange = useEffectEvent(() => note(read))
  useLayoutEffect(() => subscribe(() => onChange()), [subscribe])
  return useSyncExternalStore(subscribe, read, read)
}

export const usePageStore = <State extends object>(store: PageStore<State>): State =>
  useOutsideState(store.subscribe, () => store.state)
