import type { GlassState, GlassTier } from './glance'

export interface GlanceMethods {
  /** The same for every tier; how it is shown is the display's choice. */
  'glass.state': (p: { tier: GlassTier }) => GlassState
}

export interface GlanceEvents {
  'glass.changed': object
}
