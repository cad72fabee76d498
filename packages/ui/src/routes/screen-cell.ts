import type { ComponentType } from 'react'
import type { Route } from './route'
import type { ScreenProps } from './screen'

/**
 * The way to a screen: a cell of the sidebar and a button of its slim bar. An area exports it from its `entry.ts`, and
 * `app/screen-cells.ts` lists it.
 */
export interface ScreenCell {
  route: Route
  label: string
  icon: ComponentType<{ size?: number }>
  /** A hook, which may ask the engine. */
  useOffered(place: Pick<ScreenProps, 'client' | 'shell'>): boolean
  /** A hook: how many things wait for the person on the screen, and the same in words. */
  useWaiting?(client: ScreenProps['client']): { count: number; label: string }
}
