import type { MouseEvent } from 'react'

/** Brings the focus back to the message box, but not on a phone or tablet, whose keyboard would cover the messages. */
export const returnToBox = (box: HTMLElement | null): void => {
  if (!box || box.closest('[data-phone]') || matchMedia('(pointer: coarse)').matches) return
  // A tool or screen stays where the person reads in it.
  box.focus({ preventScroll: box.closest('[data-rail-tab], [data-screen-panel]') !== null })
}

/** The message box of the conversation that a tool stands beside. */
export const boxBeside = (tool: Element | null): HTMLElement | null =>
  tool?.closest('[data-conversation]')?.querySelector<HTMLElement>('[data-composer] textarea') ?? null

/** After a press with the pointer on a button around it the person writes on, and Enter does not press that again. */
export const writeOnAfterPress = ({ detail, target }: MouseEvent, box: HTMLElement | null): void => {
  const button = (target as Element).closest('button')
  // A press by key has no detail; a menu or terminal that opens takes the focus, and a form may have to be filled in again.
  const opens = button?.ariaHasPopup || button?.dataset.opens
  if (detail > 0 && button && !opens && !button.form) returnToBox(box)
}
