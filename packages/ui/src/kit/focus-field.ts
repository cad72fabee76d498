/** Whether the main pointer is a finger. Focusing a text field then opens a keyboard over the page. */
export const isTouch = (): boolean => matchMedia('(pointer: coarse)').matches

/** Focuses an element, unless it is a text field on a touch screen, where the keyboard would cover the page. */
export const focusField = (field: HTMLElement | null | undefined, options?: FocusOptions): void => {
  const needsKeyboard = field?.matches(':read-write') && (isTouch() || field.closest('[data-phone]'))
  if (field && !needsKeyboard) focusAtCaret(field, options)
}

/**
 * Focuses a field and restores its selection: some fields select all their text on focus, and the next letter would
 * replace it. A field that has the focus is left alone, since setting its selection would end the syllable that is
 * being composed.
 */
export const focusAtCaret = (field: HTMLElement, options?: FocusOptions): void => {
  if (field === document.activeElement) return
  const { selectionStart, selectionEnd } = field as HTMLInputElement
  field.focus({ preventScroll: true, ...options })
  if (typeof selectionStart === 'number')
    (field as HTMLInputElement).setSelectionRange(selectionStart, selectionEnd)
}

const CONVERSATION = '[data-conversation]'

/** The message box of the conversation that a tool stands beside. */
export const messageBoxBeside = (tool: Element | null | undefined): HTMLElement | null =>
  tool?.closest(CONVERSATION)?.querySelector<HTMLElement>('[data-composer] textarea') ?? null

export const focusMessageBox = (tool: Element | null): void => focusField(messageBoxBeside(tool))
