import { type EngineClient, TERMINAL_SCROLLBACK_MAX, type TerminalView } from '@pelmoria/contract'
import { openLinkInRail } from '../chat/markdown/open-link'
import { mayTakeFocus } from '../kit'
import { openInNewWindow } from '../mods/mod-host'
import type { TermView } from './term-view'

interface Attachment {
  client: EngineClient
  sessionKey: string
  slot: number
  onOpened(terminal: TerminalView): void
  onExit(): void
  /** The selected text; empty when it is only white space. */
  onPicked(text: string): void
}

const loadTermView = async () => (await import('./term-view')).openTermView

/** Shows the shell of a slot in the element. Returns the cleanup, which leaves the shell running. */
export const attach = (element: HTMLElement, attachment: Attachment): (() => void) => {
  let detached = false
  let disconnect = () => {}
  void loadTermView().then((openTermView) => {
    const openLink = (address: string) => {
      if (!openLinkInRail(attachment.sessionKey, address)) openInNewWindow(address)
    }
    if (!detached) disconnect = connect(openTermView(element, openLink), element, attachment)
  })
  return () => {
    detached = true
    disconnect()
  }
}

/** A shell that has ended rejects input and new sizes. The tab already shows that it ended. */
const ignore = () => {}

/**
 * Pause between the two size changes that make a program redraw. Without it, the program may see only the last size.
 */
const REDRAW_MS = 100

const connect = (view: TermView, element: HTMLElement, attachment: Attachment): (() => void) => {
  const { client, sessionKey, slot, onOpened, onExit, onPicked } = attachment
  let id: string | undefined
  /**
   * True once the old output has been written. Until then the view's input is dropped: old output can contain a
   * program's queries to the terminal, which must not be answered twice.
   */
  let replayed = false
  let detached = false

  const asked = { cols: view.cols, rows: view.rows }
  const sendSize = (rows = view.rows) => {
    if (id && !detached) client.call('terminal.resize', { id, cols: view.cols, rows }).catch(ignore)
  }
  /**
   * Makes the program draw its whole screen again by changing the size twice. Its first drawing may be missing in the
   * stored output, which has a limited length.
   */
  const redraw = () => {
    sendSize(view.rows - 1)
    setTimeout(sendSize, REDRAW_MS)
  }
  const size = new ResizeObserver(() => view.fit() && sendSize())
  size.observe(element)

  const subscriptions = [
    client.onEvent((event) => {
      if (event.type === 'terminal.data' && event.id === id) view.write(event.data)
      if (event.type === 'terminal.exit' && event.id === id) onExit()
    }),
    view.onInput((data) => {
      if (id && replayed) client.call('terminal.input', { id, data }).catch(ignore)
    }),
    view.onSelection((text) => onPicked(text.trim() ? text : '')),
  ]

  client.call('terminal.open', { sessionKey, ...asked, ...(slot !== 0 && { slot }) }).then(
    ({ terminal }) => {
      if (detached) return
      id = terminal.id
      onOpened(terminal)
      if (view.cols !== asked.cols || view.rows !== asked.rows) sendSize()
      view.write(terminal.scrollback, () => {
        replayed = true
        if (terminal.scrollback.length >= TERMINAL_SCROLLBACK_MAX) redraw()
      })
      // An agent may have opened the tab while the person works elsewhere. With the focus here, the rest of a
      // half-written message would run in the shell, and Ctrl+C for selected text would stop a program.
      const hasSelected = document.activeElement === document.body && getSelection()?.type === 'Range'
      if (mayTakeFocus() && !hasSelected) view.focus()
    },
    (error: Error) => view.write(`\r\n${error.message}\r\n`),
  )

  return () => {
    detached = true
    size.disconnect()
    for (const stop of subscriptions) stop()
    onPicked('')
    view.dispose()
  }
}
