// Shows the message box that is part of the page itself, so that the person can write while the application loads. This
// is a file of its own, since the application's code comes later.
import { isComposing } from '../kit/composing'
import { moveOlderPlaces } from '../unsaved/older-places'
import { CHAT_EXPECTED, DRAFT } from './names'

declare global {
  /** Set by the application in its main window only. The windows of single tools open the same page. */
  var pelmoriaMainWindow: true | undefined
}

moveOlderPlaces(localStorage) // before anything reads the storage

const screen = document.getElementById('first-screen')
const field = screen?.querySelector('textarea')

if (screen && field && globalThis.pelmoriaMainWindow && localStorage.getItem(CHAT_EXPECTED) !== null) {
  screen.toggleAttribute('data-slim', localStorage.getItem('pelmoria.sidebar.collapsed') === '1')
  screen.hidden = false
  field.id = 'composer'
  field.value = JSON.parse(localStorage.getItem(DRAFT) ?? '""')
  field.focus()
  // On the screen, not on the field: the application will take the field over, and these listeners must not go with it.
  screen.addEventListener('input', () => {
    delete field.dataset.toSend // the text has changed since Enter was pressed
    localStorage.setItem(DRAFT, JSON.stringify(field.value))
  })
  screen.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return
    event.preventDefault()
    // The key may be held down since it started the application. Only the chat knows what a "/" command stands for.
    if (event.repeat || field.value.trimStart().startsWith('/')) return
    field.dataset.toSend = '' // for `MessageField`
  })
}
