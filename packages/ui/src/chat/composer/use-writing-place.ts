import { type MouseEvent, useRef } from 'react'
import { writeOnAfterPress } from './return-to-box'

/** In a tool, with keys of its own, such as those of a canvas or a timeline. */
export const EDITOR = '[data-rail-tab] :is(div, section)[tabindex]:not([role=group])'

/** An empty field, or a shell or website that has opened, may have the focus without the person having written there. */
export const isBegun = (field: Element | null): field is HTMLElement =>
  field?.matches(':read-write') === true && ((field as HTMLInputElement).value ?? field.textContent) !== ''

/** Remembers where the person writes when they press a button, which takes the focus. */
export const useWritingPlace = () => {
  const before = useRef<HTMLElement>(null)
  return {
    /** For the buttons' `onMouseDownCapture`. */
    note: () => {
      before.current = document.activeElement as HTMLElement
    },
    /** A text field, an editor or a website, if it is still in sight, such as the message box of a side panel. */
    place: (): HTMLElement | undefined => {
      const element = before.current
      // A website lies over its tab, and goes a little later than that.
      const isShown = element?.matches('controlledframe')
        ? document.querySelector('[data-page-anchor]')
        : (element?.matches(':read-write') || element?.closest(EDITOR)) && element.checkVisibility()
      return element && isShown ? element : undefined
    },
  }
}

/** For an area with buttons that a person presses while writing, in it or elsewhere: they write on. */
export const useWritingOn = () => {
  const writing = useWritingPlace()
  return {
    onMouseDownCapture: writing.note,
    onClick: (event: MouseEvent) => {
      // A button may lead into a field of its own.
      const stays = document.activeElement === (event.target as Element).closest('button')
      if (stays) writeOnAfterPress(event, writing.place() ?? null)
    },
  }
}
