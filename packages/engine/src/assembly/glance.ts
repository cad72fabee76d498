/*
 * Connects the glance to the approvals, the conversations and the engine's events, and returns its
 * methods and event listener for the assembly.
 */
import { Glance, glanceMethods } from '../glance'
import type { Approvals } from './base/approvals'
import type { EngineCore } from './engine-core'

interface GlanceNeeds {
  approvals: Approvals
}

/** What waits for the person, told wherever they are. */
export const createGlance = ({ emit, world, sessions }: EngineCore, { approvals }: GlanceNeeds) => {
  const glance = new Glance({
    pending: () => approvals.store.pendingAsked(),
    // Looks the sessions up on each call, as they may not exist yet here.
    placeOf: (key) => sessions().placeOf(key),
    working: () => sessions().working(),
    emit,
    waiting: world.waiting,
  })
  return { methods: [glanceMethods(glance)], onEvent: glance.onEvent }
}
