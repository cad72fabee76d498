import { TYPED_BREAK } from '@pelmoria/contract'
import { offsetOf, swallow } from './elements'
import { tell } from './host'

interface OpenText {
  element: HTMLElement
  before: string
  /** What stood there as the typing began. */
  shown: string
  /** The element shows a newline as a blank. */
  collapses: boolean
}

const wordsOf = ({ element, collapses }: OpenText): string => {
  const text = element.textContent ?? ''
  return collapses ? text.replaceAll('\n', TYPED_BREAK) : text
}

/** Retypes the words of one element in place. */
export class TextEditor {
  private open: OpenText | undefined

  get active(): boolean {
    return this.open !== undefined
  }

  /** The event happened inside the element being edited. */
  holds({ target }: Event): boolean {
    return target instanceof Node && this.open?.element.contains(target) === true
  }

  start(element: HTMLElement): void {
    const before = element.textContent ?? ''
    const collapses = /^(normal|nowrap)$/.test(getComputedStyle(element).whiteSpace)
    // While one types, the browser shows every blank and newline, also those that only lay out the file.
    const shown = collapses ? before.replace(/[ \t\n\f\r]+/g, ' ') : before
    if (shown !== before) element.textContent = shown
    this.open = { element, before, shown, collapses }
    element.toggleAttribute('data-pmx-editing', true)
    element.contentEditable = 'plaintext-only'
    element.focus({ preventScroll: true })
    getSelection()?.selectAllChildren(element)
  }

  /** The host may close the page before the typing has ended. */
  report(): void {
    if (!this.open) return
    const at = offsetOf(this.open.element)
    if (at !== null) tell({ type: 'typing', words: { at, edit: { text: wordsOf(this.open) } } })
  }

  /** The focus has gone. If the whole window lost it, the person goes on here when they come back. */
  leave(): void {
    if (!this.open) return
    const { element, shown } = this.open
    if (!element.contains(document.activeElement)) {
      this.finish(true)
      return
    }
    const text = wordsOf(this.open)
    const at = offsetOf(element)
    if (text === shown || at === null) return
    this.open = { ...this.open, before: element.textContent ?? '', shown: text }
    tell({ type: 'edit', at, edit: { text } })
  }

  finish(keep: boolean): void {
    if (!this.open) return
    const { element, before, shown } = this.open
    const text = wordsOf(this.open)
    this.open = undefined // First: the element is about to lose the focus, which leads here again.
    element.removeAttribute('contenteditable')
    element.removeAttribute('data-pmx-editing')
    getSelection()?.removeAllRanges()
    const at = offsetOf(element)
    const isNew = keep && text !== shown && at !== null
    if ((isNew ? text : shown).includes(TYPED_BREAK)) element.style.whiteSpace = 'pre-line' // as in the file from now on
    if (isNew) tell({ type: 'edit', at, edit: { text } })
    else {
      element.textContent = before
      tell({ type: 'typing', words: null })
    }
  }

  key(event: KeyboardEvent): void {
    if (event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey)) {
      swallow(event)
      this.finish(event.key === 'Enter')
    } else if (event.key === ' ' && this.open?.element.closest('button, summary')) {
      // The browser would press the button instead of typing the blank.
      swallow(event)
      document.execCommand('insertText', false, ' ')
    }
  }
}
