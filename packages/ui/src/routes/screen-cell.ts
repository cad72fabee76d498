import type { ComponentType } from 'react'
import type { Route } from './route'
import type { ScreenProps } from './screen'

/**
 * The button that opens a screen, in the sidebar and in its slim bar. An area exports it from its `entry.ts`, and
 * `app/screen-cells.ts` lists it.
 */
export interface ScreenCell {
  route: Route
  label: string
  icon: ComponentType<{ size?: number }>
  /** A hook: whether the screen is available here. It may call the engine. */
  useOffered(place: Pick<ScreenProps, 'client' | 'shell'>): boolean
  /** A hook: how many things on the screen wait for the person, as a number and in words. */
  useWaiting?(client: ScreenProps['client']): { count: number; label: string }
}
