import { type ComponentType, type FunctionComponent, useEffect, useLayoutEffect, useState } from 'react'

/** The number of components on screen whose code is still loading. */
let loading = 0
let waiting: (() => void)[] = []

/** Calls `act` at once, or as soon as every component on screen has its code and has been rendered. */
export const afterLoading = (act: () => void): void => {
  if (loading === 0) act()
  else waiting.push(act)
}

const startLoading = () => {
  loading++
  return () => void setTimeout(endLoading) // after the effects of the loaded component
}

const endLoading = () => {
  loading--
  if (loading > 0) return
  const acts = waiting
  waiting = []
  for (const act of acts) act()
}

/**
 * A component whose code loads when it is first shown; a failed load is thrown to the nearest error boundary.
 * Unlike React's `lazy`, it appears as soon as the code is there: `Suspense` keeps its fallback for 300 ms.
 */
export const lazyComponent = <Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> & { preload(): void } => {
  let cached: ComponentType<Props> | undefined
  const loadOnce = async () => {
    cached ??= await load()
    return cached
  }
  // biome-ignore lint/correctness/noComponentHookFactories: called once per component, at module level
  function LazyComponent(props: Props) {
    const [{ Loaded, error }, setState] = useState<{ Loaded?: typeof cached; error?: unknown }>({
      Loaded: cached,
    })
    useEffect(() => {
      if (Loaded) return
      loadOnce().then(
        (component) => setState({ Loaded: component }),
        (error) => setState({ error }),
      )
    }, [Loaded])
    useLayoutEffect(() => (Loaded ? undefined : startLoading()), [Loaded])
    if (error) throw error
    return Loaded ? <Loaded {...props} /> : null
  }
  return Object.assign(LazyComponent, {
    /** Loads the code before the component is shown, which then appears without an empty frame. */
    preload: () => void loadOnce().catch(() => {}), // tried again, and reported, when the component is shown
  })
}
