/** Puts the caret behind the text. In a prefilled text box the browser puts it at the start. */
export const caretToEnd = (box: HTMLTextAreaElement | null): void =>
  box?.setSelectionRange(box.value.length, box.value.length)
