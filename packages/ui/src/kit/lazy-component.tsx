import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react'

/**
 * A component whose code loads when it is first shown; a failed load is thrown to the nearest error boundary.
 * Unlike React's `lazy`, it appears as soon as the code is there: `Suspense` keeps its fallback for 300 ms.
 */
export const lazyComponent = <Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> => {
  let cached: ComponentType<Props> | undefined
  // biome-ignore lint/correctness/noComponentHookFactories: called once per component, at module level
  return function LazyComponent(props: Props) {
    const [{ Loaded, error }, setState] = useState<{ Loaded?: typeof cached; error?: unknown }>({
      Loaded: cached,
    })
    useEffect(() => {
      if (Loaded) return
      load().then(
        (component) => {
          cached = component
          setState({ Loaded: component })
        },
        (error) => setState({ error }),
      )
    }, [Loaded])
    if (error) throw error
    return Loaded ? <Loaded {...props} /> : null
  }
}
