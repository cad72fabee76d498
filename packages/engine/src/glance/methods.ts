/*
 * Answers `glass.state` with the current glance; the tier is only validated and does not change
 * the result.
 */
import { GLASS_TIERS, type GlanceMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { Glance } from './glance'

export const glanceMethods = (glance: Glance): Handlers<GlanceMethods> => ({
  'glass.state': ({ tier }) => {
    if (!GLASS_TIERS.includes(tier)) throw new Error(`unknown glass tier: ${String(tier)}`)
    return glance.state()
  },
})
