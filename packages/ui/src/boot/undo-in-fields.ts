import { letterOf } from '@pelmoria/contract'

/** Elsewhere the browser's undo would take back what was last typed in a field, such as a message. */
export const undoOnlyInFields = () =>
  addEventListener('keydown', (event) => {
    const letter = (event.ctrlKey || event.metaKey) && letterOf(event)
    if (letter !== 'z' && letter !== 'y') return
    if (!(event.target instanceof Element && event.target.matches(':read-write'))) event.preventDefault()
  })
