/** Brings the focus back to the message box, but not on a phone, whose keyboard would cover the messages. */
export const returnToBox = (box: HTMLElement | null): void => {
  if (!box?.closest('[data-phone]')) box?.focus()
}
