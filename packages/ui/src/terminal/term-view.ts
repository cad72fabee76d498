import '@xterm/xterm/css/xterm.css'
import { FitAddon } from '@xterm/addon-fit'
import { type IDisposable, Terminal } from '@xterm/xterm'
import { motionOk } from '../kit'
import { charWidths } from './char-widths'
import { clipAction } from './clip-action'
import { harmlessPaste } from './harmless-paste'
import { pacedWriter, type Write } from './paced-writer'
import { TERMINAL_TAB_COPY } from './texts'
import { onThemeChange, themeNow } from './theme'

export interface TermView {
  readonly cols: number
  readonly rows: number
  write: Write
  /** What the terminal sends: typed keys, pasted text, and its answers to the program's questions. */
  onInput(listener: (data: string) => void): () => void
  onSelection(listener: (text: string) => void): () => void
  /** Follows the element's size; true when the columns or rows changed. */
  fit(): boolean
  focus(): void
  clear(): void
  dispose(): void
}

export const openTermView = (element: HTMLElement, openLink: (address: string) => void): TermView => {
  const term = new Terminal({
    fontFamily: 'ui-monospace, SFMono-Regular, Menlo, Consolas, "D2Coding", monospace',
    fontSize: 12.5,
    lineHeight: 1.2,
    cursorBlink: motionOk(),
    scrollback: 5000,
    macOptionIsMeta: true,
    rightClickSelectsWord: false, // or on macOS a right click could never paste
    minimumContrastRatio: 4.5, // programs choose their colours for a black screen
    theme: themeNow(),
    // There the system draws the screen anew after a resize, and never takes a line back from the scrollback.
    windowsPty: navigator.platform.startsWith('Win') ? { backend: 'conpty' } : {},
    allowProposedApi: true, // for the widths
    linkHandler: { activate: (_event, address) => openLink(address) },
  })
  term.unicode.register(charWidths)
  term.unicode.activeVersion = charWidths.version
  const fitter = new FitAddon()
  term.loadAddon(fitter)
  term.open(element)
  term.textarea?.setAttribute('aria-label', TERMINAL_TAB_COPY.input)
  // Screen readers may read what it shows.
  element.querySelector('.xterm-rows')?.removeAttribute('aria-hidden')
  wireKeys(term, element)
  const stopTheme = onThemeChange(() => {
    term.options.theme = themeNow()
  })

  const fit = () => {
    const { cols, rows } = term
    try {
      fitter.fit()
    } catch {
      // An element without a size; the next change fits it.
    }
    return term.cols !== cols || term.rows !== rows
  }
  fit()

  let disposed = false
  return {
    get cols() {
      return term.cols
    },
    get rows() {
      return term.rows
    },
    write: pacedWriter((data, done) => disposed || term.write(data, done)),
    onInput(listener) {
      const typed = term.onData((data) => listener(harmlessPaste(data)))
      // The mouse, for older programs. Beyond 95 columns or rows it is no text, and what is typed must be.
      const pointed = term.onBinary((data) => /^\p{ASCII}*$/u.test(data) && listener(data))
      return () => {
        typed.dispose()
        pointed.dispose()
      }
    },
    onSelection: (listener) => stopOf(term.onSelectionChange(() => listener(term.getSelection()))),
    fit,
    focus: () => term.focus(),
    clear: () => term.reset(),
    dispose() {
      disposed = true
      stopTheme()
      term.dispose()
    },
  }
}

const stopOf = (subscription: IDisposable) => () => subscription.dispose()

/** Copy and paste by key and by right click. Without access to the clipboard nothing happens. */
const wireKeys = (term: Terminal, element: HTMLElement) => {
  const isMac = navigator.platform.startsWith('Mac')
  const copy = (keepSelection: boolean) => {
    if (term.hasSelection()) navigator.clipboard?.writeText(term.getSelection()).catch(() => {})
    if (!keepSelection) term.clearSelection()
  }
  const paste = async (byKey = false) => {
    const text = await navigator.clipboard.readText()
    if (text) return term.paste(text)
    // Agents and other programs take a picture from the clipboard themselves, once they get the key.
    const items = byKey ? await navigator.clipboard.read() : []
    if (items.some(({ types }) => types.includes('image/png'))) term.input('\x16')
  }

  term.attachCustomKeyEventHandler((event) => {
    if (event.key === 'Tab' && event.ctrlKey) {
      // Tab belongs to the shell, so this is the keyboard's way out, to the tab's own buttons.
      element.closest('section')?.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus()
      event.preventDefault()
      return false
    }
    const action = event.type === 'keydown' && clipAction(event, term.hasSelection(), isMac)
    if (!action) return true
    event.preventDefault()
    if (action === 'copy') copy(isMac)
    else paste(true).catch(() => {})
    return false
  })
  /** A program that has the mouse gets the click, and would take pasted text for its keys. With Shift it gets none. */
  const programGets = (click: MouseEvent) => term.modes.mouseTrackingMode !== 'none' && !click.shiftKey
  term.element?.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    if (term.hasSelection()) copy(false)
    else if (!programGets(event)) paste().catch(() => {})
  })
  // On Linux the middle button pastes by itself.
  term.element?.addEventListener('mouseup', (event) => {
    if (event.button === 1 && programGets(event)) event.preventDefault()
  })
}
