import { useSyncExternalStore } from 'react'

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

export const usePageStore = <State extends object>(store: PageStore<State>): State => {
  const read = () => store.state
  return useSyncExternalStore(store.subscribe, read, read)
}
