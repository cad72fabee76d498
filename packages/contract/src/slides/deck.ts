import type { DesignFrame, FrameTransition } from '../design'

/** Inside the conversation's working folder. Each folder in it whose name matches `DECK_NAME` is a deck. */
export const SLIDES_DIR = '.pelmoria/slides'

/** Files and folders in a deck's folder. */
export const DECK_FILE = 'deck.json'
export const THEME_FILE = 'theme.css'
export const LAYOUTS_DIR = 'layouts'

/** The name of a deck on the design canvas, and of a layout. */
export const CANVAS_DECK_NAME = /^[\p{L}\p{N}_-]{1,40}$/u

export const MAX_SLIDES = 200
export const MAX_DECK_TITLE = 200
export const MAX_BUILD_STEPS = 50

/** Limits of "slides.frames": names per call, and bytes per reply. */
export const MAX_FRAME_NAMES = 8
export const MAX_SLIDES_REPLY_BYTES = 4 * 1024 * 1024

export type DeckSize = [width: number, height: number]
export const DEFAULT_DECK_SIZE: Readonly<DeckSize> = [1920, 1080]

export const SLIDE_TRANSITIONS: readonly FrameTransition[] = ['fade', 'slide', 'none']

/** The contents of deck.json. Every slide has this size. */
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
  /** The first slide's `html`; null when no slide can be read, or when no previews were requested. */
  first: string | null
  firstName: string | null
  /** The latest modification time of the slides, their pictures, deck.json and theme.css; 0 without any of them. */
  updatedAt: number
}

/** Frames of the design canvas with the same deck name. They can be imported as a deck. */
export interface CanvasDeck {
  deck: string
  slides: number
}

export interface DeckList {
  /** The slides folder's absolute path. */
  dir: string
  /** Newest first. */
  decks: DeckView[]
  canvas: CanvasDeck[]
  /** What a paired device may change in any deck. `edit`: texts. `props`: properties and pictures. */
  remote: { edit: boolean; props: boolean }
}

/** A template for new slides. */
export interface DeckLayout {
  name: string
  label: string
  /**
   * The slide's HTML with theme and design tokens, without element offsets and pictures. "" if no previews were
   * requested, or if they would make the reply too large.
   */
  html: string
  width: number
  height: number | null
}

/**
 * A whole deck in one reply. Its pictures are data URLs, up to 64 MiB in total; the others keep their file paths.
 * "slides.frames" has no such limit.
 */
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
  /** The number of comments. */
  comments: number
  /**
   * The file's inode number, set when another slide has the same `updatedAt`. If the two files swap their names, only
   * this number shows it.
   */
  file?: number
}

/** A deck without the HTML of its slides. */
export interface DeckOutline extends DeckMeta {
  /** Changes with theme.css, the design tokens and the pictures: slides depend on them besides their own HTML. */
  themeKey: string
  slides: OutlineSlide[]
  layouts: Pick<DeckLayout, 'name' | 'label'>[]
}

export interface DeckPicture {
  /** Stands for the picture in `src` attributes of this reply. */
  token: string
  /** The path as written in the slide's file, for reading the picture with `slides.asset`. */
  src: string
  bytes: number
  updatedAt: number
}

export interface DeckFrames {
  /** In the requested order. A slide that cannot be read is missing here and in `rest`. */
  frames: DesignFrame[]
  pictures: DeckPicture[]
  /** The names of slides that did not fit into this reply. */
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
