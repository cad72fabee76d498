import { letterOf } from '@pelmoria/contract'

/** Blocks undo and redo outside of text fields. The browser would apply them to the field that was edited last. */
export const undoOnlyInFields = () =>
  addEventListener('keydown', (event) => {
    const letter = (event.ctrlKey || event.metaKey) && letterOf(event)
    if (letter !== 'z' && letter !== 'y') return
    if (!(event.target instanceof Element && event.target.matches(':read-write'))) event.preventDefault()
  })
