/*
 * Maps the interface's office requests to OfficeService; the commands answer only that they were
 * accepted.
 */
import type { OfficeMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { OfficeService } from './office-service'

export const officeMethods = (office: OfficeService): Handlers<OfficeMethods> => ({
  'office.view': () => office.view(),
  'office.watch': () => {
    office.watch()
    return { ok: true }
  },
  'office.unwatch': () => {
    office.unwatch()
    return { ok: true }
  },
  'office.hide': ({ projectId, hidden }) => {
    // Null is a valid value and means the whole PC, so other types are refused rather than
    // converted.
    if (projectId !== null && typeof projectId !== 'string')
      throw new Error('projectId must be an id or null')
    office.hide(projectId, hidden === true)
    return { ok: true }
  },
})
