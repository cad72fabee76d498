import type { OfficeView } from './office-view'

export interface OfficeMethods {
  'office.view': (p: object) => OfficeView
  /** The engine reads the team and sends "office.changed" only while at least one watch is open. */
  'office.watch': (p: object) => { ok: true }
  'office.unwatch': (p: object) => { ok: true }
  /** Hides a project from teammates, or with null this PC's whole room. */
  'office.hide': (p: { projectId: string | null; hidden: boolean }) => { ok: true }
}

export interface OfficeEvents {
  'office.changed': { view: OfficeView }
}
