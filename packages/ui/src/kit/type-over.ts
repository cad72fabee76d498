/** Replaces a box's text as if the new one were typed, so that an undo brings the old one back. False when it cannot. */
export const typeOver = (box: HTMLTextAreaElement | null, text: string): boolean => {
  box?.focus()
  box?.select()
  return document.activeElement === box && document.execCommand('insertText', false, text)
}
