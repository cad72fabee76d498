export { crashCopies } from './crash-copies'
export { keptWork, lastWork } from './kept-work'
export { UnsavedBars } from './unsaved-bars'
export { type Say, type UnsavedEdit, unsavedEdits, useSay } from './unsaved-edits'
