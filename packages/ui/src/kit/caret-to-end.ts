/** For a text that was begun earlier: the browser would put what is typed next in front of it. */
export const caretToEnd = (box: HTMLTextAreaElement | null): void =>
  box?.setSelectionRange(box.value.length, box.value.length)
