import { TYPED_BREAK } from '@pelmoria/contract'
import { offsetOf, swallow } from './elements'
import { postToHost } from './host'

interface OpenText {
  element: HTMLElement
  before: string
  /** The text when typing began, or the last one that was sent as an edit. */
  shown: string
  /** Whether the element's style shows a newline as a space. */
  collapses: boolean
}

/** The text for the host. If the element's style shows newlines as spaces, `TYPED_BREAK` stands for them. */
const editedText = ({ element, collapses }: OpenText): string => {
  const text = element.textContent ?? ''
  return collapses ? text.replaceAll('\n', TYPED_BREAK) : text
}

/** Edits the text of one element in place. */
export class TextEditor {
  private open: OpenText | undefined

  get active(): boolean {
    return this.open !== undefined
  }

  /** Whether the event happened inside the element that is being edited. */
  contains({ target }: Event): boolean {
    return target instanceof Node && this.open?.element.contains(target) === true
  }

  start(element: HTMLElement): void {
    const before = element.textContent ?? ''
    const collapses = /^(normal|nowrap)$/.test(getComputedStyle(element).whiteSpace)
    // The mode "plaintext-only" shows every space and newline, even those that only format the source.
    const shown = collapses ? before.replace(/[ \t\n\f\r]+/g, ' ') : before
    if (shown !== before) element.textContent = shown
    this.open = { element, before, shown, collapses }
    element.toggleAttribute('data-pmx-editing', true)
    element.contentEditable = 'plaintext-only'
    element.focus({ preventScroll: true })
    getSelection()?.selectAllChildren(element)
  }

  /** Sends the text after each change, since the host may close the page before typing ends. */
  report(): void {
    if (!this.open) return
    const at = offsetOf(this.open.element)
    if (at !== null) postToHost({ type: 'typing', words: { at, edit: { text: editedText(this.open) } } })
  }

  /** Called on blur. If the whole window lost the focus, the person can continue here when they return. */
  handleBlur(): void {
    if (!this.open) return
    const { element, shown } = this.open
    if (!element.contains(document.activeElement)) {
      this.finish(true)
      return
    }
    const text = editedText(this.open)
    const at = offsetOf(element)
    if (text === shown || at === null) return
    this.open = { ...this.open, before: element.textContent ?? '', shown: text }
    postToHost({ type: 'edit', at, edit: { text } })
  }

  finish(keep: boolean): void {
    if (!this.open) return
    const { element, before, shown } = this.open
    const text = editedText(this.open)
    this.open = undefined // First: removing the focus below calls this function again.
    element.removeAttribute('contenteditable')
    element.removeAttribute('data-pmx-editing')
    getSelection()?.removeAllRanges()
    const at = offsetOf(element)
    const isNew = keep && text !== shown && at !== null
    // Show the line breaks as in the saved file, which gets this style too.
    if ((isNew ? text : shown).includes(TYPED_BREAK)) element.style.whiteSpace = 'pre-line'
    if (isNew) postToHost({ type: 'edit', at, edit: { text } })
    else {
      element.textContent = before
      postToHost({ type: 'typing', words: null })
    }
  }

  handleKey(event: KeyboardEvent): void {
    if (event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey)) {
      swallow(event)
      this.finish(event.key === 'Enter')
    } else if (event.key === ' ' && this.open?.element.closest('button, summary')) {
      // The browser would press the button instead of typing the space.
      swallow(event)
      document.execCommand('insertText', false, ' ')
    }
  }
}
