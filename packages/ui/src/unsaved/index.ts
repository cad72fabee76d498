export { UnsavedBars } from './unsaved-bars'
export { type Say, type UnsavedEdit, unsavedEdits, useSay } from './unsaved-edits'
