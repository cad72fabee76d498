import type { PickedElement } from '@pelmoria/contract'

/** The prefix of the `url` of an element picked on a canvas frame. The frame's file name follows it. */
export const CANVAS_URL = 'canvas:'
/** The prefix of the `url` of an element picked in a mirrored application. The application's name follows it. */
export const APP_URL = 'app:'
export const SELF_URL = 'pelmoria:'
/** The tag name of a region that was drawn on a canvas frame. */
export const REGION_TAG = '#region'

export type NotedElement = PickedElement & { note?: string }
export type WaitingElement = NotedElement & { id: string }

/** What the slide editor shows. */
export interface EditorContext {
  deck: string
  /** Null for a deck without slides. */
  slide: string | null
  /** `at` is the offset of the start tag in the slide's file, `head` the beginning of the element's markup. */
  elements: { at: number; tag: string; head: string }[]
}

/** Where an element was picked. `name` is the frame's file, the application, or the page's address. */
export const sourceOf = ({ url }: PickedElement) => {
  if (url.startsWith(CANVAS_URL)) return { kind: 'canvas', name: url.slice(CANVAS_URL.length) } as const
  if (url.startsWith(APP_URL)) return { kind: 'app', name: url.slice(APP_URL.length) } as const
  return { kind: url === SELF_URL ? 'self' : 'page', name: url } as const
}

export const cut = (text: string, max: number) => (text.length > max ? `${text.slice(0, max)}…` : text)

export const withQuoted = (words: string, text: string) => (text ? `${words} "${text}"` : words)
