import { fields } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'

const STATE_KEY = 'pmxSlides'

/** Mirrors a number of open layers in the page's history, so that the back gesture closes the innermost one. */
export class BackLayers {
  private pushed = 0
  /** The number of navigations by this class whose events have not arrived yet. */
  private ownNavigations = 0

  constructor(private readonly history: Pick<History, 'state' | 'pushState' | 'go'>) {}

  setCount(count: number): void {
    while (this.pushed < count)
      this.history.pushState({ ...fields(this.history.state), [STATE_KEY]: ++this.pushed }, '')
    if (count >= this.pushed) return
    this.ownNavigations++
    this.history.go(count - this.pushed)
    this.pushed = count
  }

  /** Handles a navigation event's state. Returns how many layers stay open, or undefined if none closes. */
  handlePopState(state: unknown): number | undefined {
    if (this.ownNavigations > 0) {
      this.ownNavigations--
      return undefined
    }
    const value = fields(state)[STATE_KEY]
    const layer = typeof value === 'number' && Number.isInteger(value) && value > 0 ? value : 0
    if (layer >= this.pushed) return undefined
    this.pushed = layer
    return layer
  }
}

/** Whether at least two layers are open, so that the back gesture does not yet close the outermost one. */
export const hasInnerLayer = (): boolean => Number(fields(history.state)[STATE_KEY]) > 1

/**
 * Lets the back gesture close the innermost of `count` open layers. `onBack` gets the number of layers that stay open.
 */
export const useBackLayers = (count: number, onBack: (left: number) => void): void => {
  const layers = useRef<BackLayers>(undefined)
  const back = useEffectEvent(onBack)
  const on = count > 0
  useEffect(() => {
    if (!on) return
    const mirror = new BackLayers(history)
    layers.current = mirror
    const onPopState = ({ state }: PopStateEvent) => {
      const stillOpen = mirror.handlePopState(state)
      if (stillOpen !== undefined) back(stillOpen)
    }
    addEventListener('popstate', onPopState)
    return () => {
      removeEventListener('popstate', onPopState)
      mirror.setCount(0)
    }
  }, [on])
  useEffect(() => layers.current?.setCount(count), [count])
}
