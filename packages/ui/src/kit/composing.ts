import type { KeyboardEvent as ReactKeyboardEvent } from 'react'

/** True while the key belongs to an input method that is still putting a letter together. */
export const isComposing = (event: KeyboardEvent | ReactKeyboardEvent) => {
  const native = 'nativeEvent' in event ? event.nativeEvent : event
  // 229 marks the key that ends a composition, which some browsers report as no longer composing.
  return native.isComposing || native.keyCode === 229
}
