/** These editors insert composed text themselves, so they need the key events of an input method. */
const TEXT_EDITORS = '.ProseMirror, .xterm'

/**
 * Hides the key events of an input method from all key handlers, so that the Enter that ends a Korean syllable sends no
 * message. Code that wants to know that the person is typing must also listen to "compositionstart".
 */
export const ignoreComposingKeys = (): void => {
  const pressed = (event: KeyboardEvent) => {
    if (!isComposing(event)) return
    const editor = event.target instanceof Element && event.target.closest(TEXT_EDITORS)
    // The editor receives the event, its ancestors do not. Adding the same listener again has no effect.
    if (editor) editor.addEventListener('keydown', stopComposing)
    else event.stopImmediatePropagation()
  }
  addEventListener('keydown', pressed, { capture: true })
}

const stopComposing = (event: Event) => isComposing(event as KeyboardEvent) && event.stopPropagation()

/** The key that begins or ends a composition may have `isComposing` false; key code 229 still identifies it. */
export const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229
