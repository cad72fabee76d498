import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'

/** The functions that are called after each change of something. */
export class Listeners {
  private readonly all = new Set<() => void>()

  /** Returns the unsubscribe function. */
  subscribe = (listener: () => void): (() => void) => {
    this.all.add(listener)
    return () => void this.all.delete(listener)
  }

  get size(): number {
    return this.all.size
  }

  notify(): void {
    for (const listener of this.all) listener()
  }
}

/** State outside React, so that its logic also runs without a page. Each change creates a new object. */
export class PageStore<State extends object> {
  private current: State
  private readonly listeners = new Listeners()
  readonly subscribe = this.listeners.subscribe

  constructor(first: State) {
    this.current = first
  }

  get state(): State {
    return this.current
  }

  protected get hasSubscribers(): boolean {
    return this.listeners.size > 0
  }

  protected set(changes: Partial<State>): void {
    this.current = { ...this.current, ...changes }
    this.listeners.notify()
  }
}

/**
 * `useSyncExternalStore` that subscribes before the page is painted. React alone subscribes later, and would undo what
 * the person types into a new field before that.
 */
export const useOutsideState = <Value>(
  subscribe: (changed: () => void) => () => void,
  read: () => Value,
): Value => {
  const [, setSnapshot] = useState(read)
  // Not `useEffectEvent`, which throws during a render: the state may change while another component renders.
  const latest = useRef(read)
  useLayoutEffect(() => {
    latest.current = read
  })
  useLayoutEffect(() => subscribe(() => setSnapshot(latest.current)), [subscribe])
  return useSyncExternalStore(subscribe, read, read)
}

export const usePageStore = <State extends object>(store: PageStore<State>): State =>
  useOutsideState(store.subscribe, () => store.state)
