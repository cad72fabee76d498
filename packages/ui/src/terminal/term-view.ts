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
  /**
   * Input for the program: typed keys, pasted text, mouse reports, and the terminal's answers to the program's queries.
   */
  onInput(listener: (data: string) => void): () => void
  onSelection(listener: (text: string) => void): () => void
  /** Adapts to the element's size. Returns true when the columns or rows changed. */
  fit(): boolean
  focus(): void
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
    rightClickSelectsWord: false, // otherwise a right click could never paste on macOS
    minimumContrastRatio: 4.5, // programs choose colours for a black background
    theme: themeNow(),
    // Windows redraws the screen itself after a resize, and never takes a line back from the scrollback.
    windowsPty: navigator.platform.startsWith('Win') ? { backend: 'conpty' } : {},
    allowProposedApi: true, // needed to register `charWidths`
    linkHandler: { activate: (_event, address) => openLink(address) },
  })
  term.unicode.register(charWidths)
  term.unicode.activeVersion = charWidths.version
  const fitter = new FitAddon()
  term.loadAddon(fitter)
  term.open(element)
  term.textarea?.setAttribute('aria-label', TERMINAL_TAB_COPY.input)
  // The library hides the rows from screen readers.
  element.querySelector('.xterm-rows')?.removeAttribute('aria-hidden')
  wireKeys(term, element)
  sendSyllables(term, element)
  const stopTheme = onThemeChange(() => {
    term.options.theme = themeNow()
  })

  const fit = () => {
    const { cols, rows } = term
    try {
      fitter.fit()
    } catch {
      // The element has no size yet. The next resize fits the terminal.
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
      // Mouse reports in the format of older programs. Beyond column or row 95 they are not valid text, and only text
      // can be sent.
      const pointed = term.onBinary((data) => /^\p{ASCII}*$/u.test(data) && listener(data))
      return () => {
        typed.dispose()
        pointed.dispose()
      }
    },
    onSelection: (listener) => stopOf(term.onSelectionChange(() => listener(term.getSelection()))),
    fit,
    focus: () => term.focus(),
    dispose() {
      disposed = true
      stopTheme()
      term.dispose()
    },
  }
}

const stopOf = (subscription: IDisposable) => () => subscription.dispose()

/**
 * Sends composed Korean syllables exactly once. The library reads a syllable from its text area a moment after
 * "compositionend", which can be too late or too early.
 */
const sendSyllables = (term: Terminal, element: HTMLElement) => {
  /** The composed syllable, until the library has sent it. */
  let unsent = ''
  let expiry: ReturnType<typeof setTimeout> | undefined
  /** On Linux the browser inserts the syllable after "compositionend", as ordinary text. */
  let awaitsInsertion = false
  const capture = { capture: true }
  element.addEventListener('compositionend', ({ data }) => {
    unsent += data
    awaitsInsertion = data === ''
    clearTimeout(expiry)
    expiry = setTimeout(() => (unsent = '')) // runs after the library's own timer
  })
  // Forget the syllable once the library has sent it. On a busy computer the focus can leave before `expiry` has run,
  // and the syllable would be sent again.
  term.onData((data) => {
    if (data.includes(unsent)) unsent = ''
  })
  const inserted = (event: Event) => {
    const { inputType, data } = event as InputEvent
    if (!awaitsInsertion || inputType !== 'insertText' || !data) return
    awaitsInsertion = false
    event.stopPropagation()
    // Otherwise the library's timer could send the syllable as well.
    if (term.textarea) term.textarea.value = term.textarea.value.slice(0, -data.length)
    term.input(data)
  }
  element.addEventListener('input', inserted, capture)
  element.addEventListener('keydown', () => (awaitsInsertion = false), capture)
  // On blur the library clears its text area, even if it has not sent the syllable yet.
  element.addEventListener('blur', () => unsent && term.input(unsent), capture)
}

/** Copies and pastes by keyboard and right click if the clipboard is accessible. Ctrl+Tab leaves the terminal. */
const wireKeys = (term: Terminal, element: HTMLElement) => {
  const isMac = navigator.platform.startsWith('Mac')
  const copy = (keepSelection: boolean) => {
    if (term.hasSelection()) navigator.clipboard?.writeText(term.getSelection()).catch(() => {})
    if (!keepSelection) term.clearSelection()
  }
  const paste = async (byKey = false) => {
    const text = await navigator.clipboard.readText()
    if (text) return term.paste(text)
    // Agents and other programs read an image from the clipboard themselves when they receive Ctrl+V.
    const items = byKey ? await navigator.clipboard.read() : []
    if (items.some(({ types }) => types.includes('image/png'))) term.input('\x16')
  }

  term.attachCustomKeyEventHandler((event) => {
    if (event.key === 'Tab' && event.ctrlKey) {
      // The shell needs the Tab key, so Ctrl+Tab moves the focus out of the terminal, to the active tab's button.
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
  /**
   * Whether the program receives the mouse. It then gets the click itself, and would take pasted text for key presses.
   * With Shift, the click stays in the view.
   */
  const programGetsClick = (click: MouseEvent) => term.modes.mouseTrackingMode !== 'none' && !click.shiftKey
  term.element?.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    if (term.hasSelection()) copy(false)
    else if (!programGetsClick(event)) paste().catch(() => {})
  })
  // On Linux the browser itself pastes on a middle click.
  term.element?.addEventListener('mouseup', (event) => {
    if (event.button === 1 && programGetsClick(event)) event.preventDefault()
  })
}
