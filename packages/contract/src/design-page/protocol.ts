// The messages between a design page in its sandboxed frame and the screen that shows it.
// Sizes are CSS pixels of the page, before any scaling around the frame. An `at` is an element's source offset.

import type { StyleEdit } from '../design'

export const DESIGN_MODES = ['view', 'pick', 'edit', 'touch'] as const
export type DesignMode = (typeof DESIGN_MODES)[number]

/** The height of the view in which a page without a fixed height starts, and against which its "vh" count. */
export const DESIGN_VIEW_HEIGHT = 900

export const DESIGN_PAGE_LIMITS = {
  /** Selected elements, and pins. */
  elements: 200,
  morphs: 50,
  morphId: 64,
  embeds: 4,
  embedUrl: 2048,
  steps: 50,
  pickedText: 300,
  pickedHtml: 3000,
  regionText: 600,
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

/** A Korean keyboard gives "ㅊ" for C, so the key's place counts where it gives no Latin letter. */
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

/** A shared element and its box in the visible area. */
export interface MorphRect extends PageBox {
  id: string
}

/** A website that a page embeds, and its box in the document. */
export interface SiteEmbed extends PageBox {
  url: string
}

/** An element and its box in the document. */
export interface ElementBox extends PageBox {
  at: number
}

export interface SelectionItem extends ElementBox {
  /** Its translate. */
  tx: number
  ty: number
  /** How much larger it is drawn than the width and height of its style. */
  dw: number
  dh: number
  tag: string
  /** It holds only text, which can be edited in place. */
  text: boolean
  img: boolean
  /** Computed values. */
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

/** From the page to its host, with the `source` "pelmoria-design". */
export type DesignMessage =
  | { type: 'ready' }
  | { type: 'live' }
  | { type: 'height'; height: number }
  | { type: 'deck'; steps: number; notes: string }
  | { type: 'morph'; items: MorphRect[] }
  | { type: 'boxes'; items: ElementBox[] }
  | { type: 'embeds'; items: SiteEmbed[] }
  | { type: 'picked'; at: number | null; tag: string; selector: string; text: string; html: string }
  | ({ type: 'region'; text: string; count: number } & PageBox)
  | { type: 'selection'; items: SelectionItem[] }
  | { type: 'edit'; at: number; edit: PageEdit }
  /** The words that are being typed, after each change. Null: the typing has ended without an edit. */
  | { type: 'typing'; words: { at: number; edit: { text: string } } | null }
  /** Edit mode: whether the person is in the middle of a gesture or a text. */
  | { type: 'busy'; busy: boolean }
  | { type: 'edits'; items: { at: number; edit: PlacementEdit }[] }
  /** A press on something that is not in the file, or with `text`, an element that holds more than text. */
  | { type: 'edit-miss'; text: boolean }
  | { type: 'key'; key: FrameKey; shift: boolean }
  /** A move of the canvas that was made over the page, as a turn of the wheel at this point of the visible area. */
  | { type: 'wheel'; dx: number; dy: number; zooms: boolean; x: number; y: number }

/** From the host to the page. */
export type DesignHostMessage =
  /**
   * `step`: the first build step to show. `autoHeight`: the host makes the frame as high as the page reports. `onCanvas`:
   * it wants to hear of "wheel".
   */
  | { type: 'pelmoria-design:render'; html: string; step?: number; autoHeight?: boolean; onCanvas?: boolean }
  | { type: 'pelmoria-design:mode'; mode: DesignMode }
  | { type: 'pelmoria-design:scale'; scale: number }
  | { type: 'pelmoria-design:step'; step: number }
  | { type: 'pelmoria-design:select'; ats: readonly number[] }
  | { type: 'pelmoria-design:boxes'; ats: readonly number[] }
  | { type: 'pelmoria-design:nudge'; dx: number; dy: number }
  | { type: 'pelmoria-design:editText'; at: number }
  | { type: 'pelmoria-design:morph'; from: readonly MorphRect[]; ms: number }

/** The normalised address of a website that may be embedded: https, without a user name or password. */
export const embedUrl = (value: unknown): string | null => {
  if (typeof value !== 'string' || value.length > DESIGN_PAGE_LIMITS.embedUrl || !URL.canParse(value))
    return null
  const url = new URL(value)
  return url.protocol === 'https:' && !url.username && !url.password ? url.href : null
}
