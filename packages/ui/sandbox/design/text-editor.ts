import { offsetOf, swallow } from './elements'
import { tell } from './host'

/** Retypes the words of one element in place. */
export class TextEditor {
  private open: { element: HTMLElement; before: string } | undefined

  get active(): boolean {
    return this.open !== undefined
  }

  /** The event happened inside the element being edited. */
  holds({ target }: Event): boolean {
    return target instanceof Node && this.open?.element.contains(target) === true
  }

  start(element: HTMLElement): void {
    this.open = { element, before: element.textContent ?? '' }
    element.toggleAttribute('data-pmx-editing', true)
    element.contentEditable = 'plaintext-only'
    element.focus({ preventScroll: true })
    getSelection()?.selectAllChildren(element)
  }

  /** The host may close the page before the typing has ended. */
  report(): void {
    if (!this.open) return
    const { element } = this.open
    const at = offsetOf(element)
    if (at !== null) tell({ type: 'typing', words: { at, edit: { text: element.textContent ?? '' } } })
  }

  finish(keep: boolean): void {
    if (!this.open) return
    const { element, before } = this.open
    this.open = undefined // First: the element is about to lose the focus, which leads here again.
    element.removeAttribute('contenteditable')
    element.removeAttribute('data-pmx-editing')
    getSelection()?.removeAllRanges()
    const text = element.textContent ?? ''
    const at = offsetOf(element)
    if (keep && text !== before && at !== null) tell({ type: 'edit', at, edit: { text } })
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
