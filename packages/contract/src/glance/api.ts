import type { GlassState, GlassTier } from './glance'

export interface GlanceMethods {
  /** The state is the same for every tier; each display decides how to show it. */
  'glass.state': (p: { tier: GlassTier }) => GlassState
}

export interface GlanceEvents {
  'glass.changed': object
}
