/** These put text in by themselves, so they need the keys of an input method. */
const TEXT_EDITORS = '.ProseMirror, .xterm'

/**
 * Keeps the keys of an input method from every key handler: the Enter that ends a Korean syllable sends no message. What
 * only wants to know that the person types listens to "compositionstart" too.
 */
export const ignoreComposingKeys = (): void => {
  const pressed = (event: KeyboardEvent) => {
    if (!isComposing(event)) return
    const editor = event.target instanceof Element && event.target.closest(TEXT_EDITORS)
    // Only the editor hears them, not what lies around it. The same listener is added once at most.
    if (editor) editor.addEventListener('keydown', stopComposing)
    else event.stopImmediatePropagation()
  }
  addEventListener('keydown', pressed, { capture: true })
}

const stopComposing = (event: Event) => isComposing(event as KeyboardEvent) && event.stopPropagation()

/** The key that begins or ends a composition may have only the code 229. */
const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229
