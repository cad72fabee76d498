// Messages between a design page in its sandboxed frame and the screen that embeds it. Sizes are CSS pixels of the
// page, before the frame is scaled. `at` is an element's offset in the source file.

import type { StyleEdit } from '../design'

export const DESIGN_MODES = ['view', 'pick', 'edit', 'touch'] as const
export type DesignMode = (typeof DESIGN_MODES)[number]

/** A page without a fixed height starts at this height, and its "vh" units refer to it. */
export const DESIGN_VIEW_HEIGHT = 900

export const DESIGN_PAGE_LIMITS = {
  /** The most elements that can be selected, or that can have a pin. */
  elements: 200,
  morphs: 50,
  morphId: 64,
  embeds: 4,
  embedUrl: 2048,
  steps: 50,
  pickedText: 300,
  pickedHtml: 3000,
  regionText: 600,
  pageName: 1000,
} as const

export const FRAME_KEYS = [
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
  'undo',
  'redo',
  'panel',
  'escape',
  'comment',
] as const
export type FrameKey = (typeof FRAME_KEYS)[number]

/** The Latin letter of a key press. A Korean keyboard reports "ㅊ" for C, so `code` decides there. */
export const letterOf = ({ key, code }: { key: string; code: string }): string | undefined =>
  (/^[a-z]$/i.test(key) ? key : /^\p{L}$/u.test(key) ? /^Key(.)$/.exec(code)?.[1] : undefined)?.toLowerCase()

export const isElementOffset = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0

export interface PageBox {
  x: number
  y: number
  w: number
  h: number
}

/** An element that two slides share, and its box in the visible area. */
export interface MorphRect extends PageBox {
  id: string
}

/** A website embedded in the page, and its box in the document. */
export interface SiteEmbed extends PageBox {
  url: string
}

/** An element, given by its offset in the HTML, and its box in the document. */
export interface ElementBox extends PageBox {
  at: number
}

export interface SelectionItem extends ElementBox {
  /** The element's current CSS `translate`. */
  tx: number
  ty: number
  /** By how many pixels the drawn box is larger than the style's width and height, for example by its padding. */
  dw: number
  dh: number
  tag: string
  /** The element contains only text, which can be edited in place. */
  text: boolean
  img: boolean
  /** Computed style values. */
  style: {
    fontSize: number
    fontWeight: string
    fontStyle: string
    textAlign: string
    lineHeight: string
    letterSpacing: string
    color: string
  }
  inline: StyleEdit
}

export type PlacementEdit = { move: { x: number; y: number } } | { size: { w: number; h: number } }

/** The kinds of edit that a page may propose. */
export type PageEdit = { text: string } | PlacementEdit

/** Messages from the page to its host. Each also has the `source` "pelmoria-design". */
export type DesignMessage =
  | { type: 'ready' }
  | { type: 'live' }
  /** The page is about to reload or leave. The next `render` message gives it back this `window.name`. */
  | { type: 'unload'; name: string }
  | { type: 'height'; height: number }
  | { type: 'deck'; steps: number; notes: string }
  | { type: 'morph'; items: MorphRect[] }
  | { type: 'boxes'; items: ElementBox[] }
  | { type: 'embeds'; items: SiteEmbed[] }
  | { type: 'picked'; at: number | null; tag: string; selector: string; text: string; html: string }
  | ({ type: 'region'; text: string; count: number } & PageBox)
  | { type: 'selection'; items: SelectionItem[] }
  | { type: 'edit'; at: number; edit: PageEdit }
  /** The text being typed, after each change. Null when typing ended without an edit. */
  | { type: 'typing'; words: { at: number; edit: { text: string } } | null }
  /** Edit mode: whether the person is in the middle of a gesture, or typing. */
  | { type: 'busy'; busy: boolean }
  /** The answer to "leave". All earlier edits have been sent before it. */
  | { type: 'left' }
  | { type: 'edits'; items: { at: number; edit: PlacementEdit }[] }
  /**
   * The person tried to edit an element that cannot be edited. `text` is true if only its text cannot be edited in
   * place, false if a script drew the element.
   */
  | { type: 'edit-miss'; text: boolean }
  | { type: 'key'; key: FrameKey; shift: boolean }
  /** The person panned or zoomed the canvas while over the page: a wheel event at this point of the visible area. */
  | { type: 'wheel'; dx: number; dy: number; zooms: boolean; x: number; y: number }

/** From the host to the page. */
export type DesignHostMessage =
  /**
   * `step`: the first build step to show. `autoHeight`: the host makes the frame as high as the page reports.
   * `onCanvas`: the host wants "wheel" messages. `name`: the page's `window.name`.
   */
  | {
      type: 'pelmoria-design:render'
      html: string
      mode?: DesignMode
      step?: number
      autoHeight?: boolean
      onCanvas?: boolean
      name?: string
    }
  | { type: 'pelmoria-design:mode'; mode: DesignMode }
  | { type: 'pelmoria-design:scale'; scale: number }
  | { type: 'pelmoria-design:step'; step: number }
  | { type: 'pelmoria-design:select'; ats: readonly number[] }
  | { type: 'pelmoria-design:boxes'; ats: readonly number[] }
  | { type: 'pelmoria-design:nudge'; dx: number; dy: number }
  | { type: 'pelmoria-design:editText'; at: number }
  /** The host is about to remove the page. The page ignores further input, sends its last edits and then "left". */
  | { type: 'pelmoria-design:leave' }
  | { type: 'pelmoria-design:morph'; from: readonly MorphRect[]; ms: number }

/**
 * The normalised address of a website that may be embedded: https, without a user name or password. Null for any other.
 */
export const embedUrl = (value: unknown): string | null => {
  if (typeof value !== 'string' || value.length > DESIGN_PAGE_LIMITS.embedUrl || !URL.canParse(value))
    return null
  const url = new URL(value)
  return url.protocol === 'https:' && !url.username && !url.password ? url.href : null
}
