import type { DesignFrame, FrameTransition } from '../design'

/** Inside a conversation's working folder. Each folder in it that is named like `DECK_NAME` is a deck. */
export const SLIDES_DIR = '.pelmoria/slides'

/** Entries of a deck's folder. */
export const DECK_FILE = 'deck.json'
export const THEME_FILE = 'theme.css'
export const LAYOUTS_DIR = 'layouts'

/** The name of a deck on the design canvas, and of a layout. */
export const CANVAS_DECK_NAME = /^[\p{L}\p{N}_-]{1,40}$/u

export const MAX_SLIDES = 200
export const MAX_DECK_TITLE = 200
export const MAX_BUILD_STEPS = 50

/** For "slides.frames": names in one call, and bytes in one reply. */
export const MAX_FRAME_NAMES = 8
export const MAX_SLIDES_REPLY_BYTES = 4 * 1024 * 1024

export type DeckSize = [width: number, height: number]
export const DEFAULT_DECK_SIZE: Readonly<DeckSize> = [1920, 1080]

export const SLIDE_TRANSITIONS: readonly FrameTransition[] = ['fade', 'slide', 'none']

/** What deck.json says. Every slide is shown at this size. */
export interface DeckMeta {
  title: string
  width: number
  height: number
}

/** One entry of the deck list. */
export interface DeckView extends DeckMeta {
  /** The folder's name. */
  name: string
  /** The number of slide files. */
  slides: number
  /** The first slide's `html`; null without a readable one, or when no preview was asked for. */
  first: string | null
  firstName: string | null
  /** The newest time among the slides, deck.json and theme.css; 0 when there is none of them. */
  updatedAt: number
}

/** Frames of the design canvas that name one deck, and can be imported. */
export interface CanvasDeck {
  deck: string
  slides: number
}

export interface DeckList {
  /** The absolute path of the slides folder. */
  dir: string
  /** Newest first. */
  decks: DeckView[]
  canvas: CanvasDeck[]
  /** What a paired device may do: change texts, and change properties and pictures. */
  remote: { edit: boolean; props: boolean }
}

/** A template for new slides. */
export interface DeckLayout {
  name: string
  label: string
  /** With theme and tokens, without marks and pictures. Empty when previews are left out. */
  html: string
  width: number
  height: number | null
}

/** A whole deck in one answer. Pictures beyond 64 MiB stay as written; "slides.frames" has no such limit. */
export interface DeckRead extends DeckMeta {
  frames: DesignFrame[]
  /** The text of theme.css. */
  theme: string | null
  layouts: DeckLayout[]
}

export interface OutlineSlide {
  name: string
  updatedAt: number
  hidden: boolean
  transition: FrameTransition | null
  /** How many. */
  comments: number
  /** Which file it is, when another slide has the same time: if the two swap their names, nothing else tells. */
  file?: number
}

/** A deck without any page's text. */
export interface DeckOutline extends DeckMeta {
  /** Changes with theme.css, the design tokens and the pictures, which pages hold beside their own text. */
  themeKey: string
  slides: OutlineSlide[]
  layouts: Pick<DeckLayout, 'name' | 'label'>[]
}

export interface DeckPicture {
  /** Stands for the picture in the `src` attributes of this one reply. */
  token: string
  /** The path as the slide writes it. */
  src: string
  bytes: number
  updatedAt: number
}

export interface DeckFrames {
  /** In the order asked for. A slide that cannot be read is neither here nor in `rest`. */
  frames: DesignFrame[]
  pictures: DeckPicture[]
  /** The names that did not fit into this reply. */
  rest: string[]
}

export interface PictureChunk {
  /** In base64; empty at the end of the file. */
  data: string
  /** Of the whole file. */
  size: number
  mediaType: string
}

/** The slides that are presented and exported. */
export const shownSlides = <Slide extends Pick<DesignFrame, 'deck' | 'height' | 'hidden'>>(
  frames: readonly Slide[],
  deck: string,
): Slide[] => frames.filter((frame) => frame.deck === deck && frame.height !== null && !frame.hidden)
