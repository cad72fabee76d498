import type { OfficeView } from './office-view'

export interface OfficeMethods {
  'office.view': (p: object) => OfficeView
  /** The team is read, and "office.changed" is sent, only while a watch is open. */
  'office.watch': (p: object) => { ok: true }
  'office.unwatch': (p: object) => { ok: true }
  /** Hides a project from teammates, or with null this PC's whole room. */
  'office.hide': (p: { projectId: string | null; hidden: boolean }) => { ok: true }
}

export interface OfficeEvents {
  'office.changed': { view: OfficeView }
}
