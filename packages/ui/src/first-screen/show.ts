// Shows the message box that is part of the main window's page, so that the person can write while the application
// loads. The window runs this before the page has any content.
import { DRAFT, EXPECTED } from './names'

const show = (screen: HTMLElement, field: HTMLTextAreaElement) => {
  screen.toggleAttribute('data-slim', localStorage.getItem('pelmoria.sidebar.collapsed') === '1')
  screen.hidden = false
  field.id = 'composer'
  field.value = JSON.parse(localStorage.getItem(DRAFT) ?? '""')
  field.focus()
  // Not on the field itself, which leaves this screen when the application takes over.
  screen.addEventListener('input', () => localStorage.setItem(DRAFT, JSON.stringify(field.value)))
  screen.addEventListener('beforeinput', (event) => {
    if (event.inputType === 'insertLineBreak') event.preventDefault() // Enter, but nothing can be sent yet
  })
}

if (localStorage.getItem(EXPECTED) !== null) {
  new MutationObserver((_, changes) => {
    const screen = document.getElementById('first-screen')
    const field = screen?.querySelector('textarea')
    if (!screen || !field) return
    changes.disconnect()
    show(screen, field)
  }).observe(document, { childList: true, subtree: true })
}
