/*
 * Connects the `slides.*` calls to the functions that do the work. A handler checks its params
 * where needed, finds the conversation's folder with `cwdOf`, and passes on a folder or a deck
 * place. The changing calls for slides share one edit history, so an undo can reach what an edit,
 * a batch or a slide action recorded. Reading the deck list, an outline or a deck also starts the
 * watch on the folder.
 */
import { readFileSync } from 'node:fs'
import {
  type DeckRef,
  fields,
  finite,
  type ListedSlide,
  MAX_ASSET_BYTES,
  MAX_SLIDES,
  type SlidesMethods,
  slideOpOf,
} from '@pelmoria/contract'
import type { AttachmentStore } from '../attachments'
import type { Core, Handlers } from '../core'
import {
  ASSET_COPY,
  addAsset,
  batchFrame,
  batchRequestOf,
  EDIT_COPY,
  EditHistory,
  editFrame,
  editRequestOf,
  frameNameOf,
  listAssets,
  redoFrame,
  undoFrame,
} from '../frames'
import { copyDeck, createDeck, removeDeck, renameDeck, restoreDeck } from './deck-lifecycle'
import { deckDir, slidesDir } from './deck-paths'
import { deckAsset, deckFrames } from './deck-pieces'
import { folderDeck, liveDeck, liveDeckDir } from './deck-place'
import { deckOutline, listDecks, readDeck } from './deck-reading'
import { canvasDecks } from './import/canvas-decks'
import { importDeck } from './import/import-deck'
import { layoutsReply } from './layouts'
import { REMOTE_EDITING } from './remote-editing'
import { deckSlideOp } from './slide-ops'
import { reorderSlides } from './slide-order'
import { SLIDE_COPY } from './texts'

export interface SlidesDeps extends Pick<Core, 'log'> {
  attachments: Pick<AttachmentStore, 'takeUploads' | 'abortUpload' | 'remove'>
  cwdOf(sessionKey: string): string
  /** Starts to watch the conversation's slides, and with `tokens` also its design system. */
  watch(sessionKey: string, cwd: string, options: { tokens: boolean }): void
}

const orderOf = (order: unknown): ListedSlide[] => {
  // The length is checked before the entries, so an oversized list is refused without reading it.
  if (!Array.isArray(order) || order.length > MAX_SLIDES) throw new Error(EDIT_COPY.reorderBad)
  return order.map((entry) => {
    const { name } = fields(entry)
    const base = finite(fields(entry).base)
    // One bad entry refuses the whole order. The comparison with undefined, rather than a test for
    // a falsy value, lets a base of 0 pass.
    if (typeof name !== 'string' || base === undefined) throw new Error(EDIT_COPY.reorderBad)
    return { name, base }
  })
}

/** Methods that change slides check their params before they look up the conversation. */
export const slidesMethods = ({ attachments, cwdOf, watch, log }: SlidesDeps): Handlers<SlidesMethods> => {
  // Lives as long as this set of handlers. With a history for each call, `slides.undo` would find
  // nothing to take back.
  const history = new EditHistory()
  // Looks up the folder and the deck again on each call, so no handler works with a place from an
  // earlier one.
  const placeOf = ({ sessionKey, deck }: DeckRef) => liveDeck(cwdOf(sessionKey), deck)
  /**
   * Starts to watch the conversation's slides, and with `tokens` also its design system. Returns the conversation's
   * folder.
   */
  const watchFolderOf = (sessionKey: string, tokens: boolean): string => {
    const cwd = cwdOf(sessionKey)
    watch(sessionKey, cwd, { tokens })
    return cwd
  }

  return {
    'slides.decks': async ({ sessionKey, previews }) => {
      // The list needs no design system, so it watches without `tokens`. The outline and the
      // reading of a deck pass true.
      const cwd = watchFolderOf(sessionKey, false)
      return {
        dir: slidesDir(cwd),
        decks: await listDecks(cwd, previews !== false),
        canvas: canvasDecks(cwd),
        remote: REMOTE_EDITING,
      }
    },
    'slides.outline': ({ sessionKey, deck }) => deckOutline(watchFolderOf(sessionKey, true), deck),
    'slides.read': ({ sessionKey, deck }) => readDeck(watchFolderOf(sessionKey, true), deck),
    'slides.frames': ({ sessionKey, deck, names }) => deckFrames(cwdOf(sessionKey), deck, names),
    'slides.asset': ({ sessionKey, deck, src, offset }) => deckAsset(cwdOf(sessionKey), deck, src, offset),
    'slides.layouts': ({ sessionKey, deck }) => layoutsReply(folderDeck(cwdOf(sessionKey), deck)),

    'slides.edit': (p) => {
      const { name, base, at, edit } = editRequestOf(p)
      return editFrame(placeOf(p), history, name, base, at, edit)
    },
    'slides.batch': (p) => {
      const { name, base, edits } = batchRequestOf(p)
      return batchFrame(placeOf(p), history, name, base, edits)
    },
    'slides.undo': (p) => {
      const name = frameNameOf(p)
      return undoFrame(placeOf(p), history, name)
    },
    'slides.redo': (p) => {
      const name = frameNameOf(p)
      return redoFrame(placeOf(p), history, name)
    },
    'slides.slide': (p) => {
      const op = slideOpOf(p.op)
      // An "add" names its deck a second time inside the op. The two must agree, or the slide
      // could be meant for a different deck than the one that is changed.
      if (!op || (op.op === 'add' && op.deck !== p.deck)) throw new Error(SLIDE_COPY.slideBad)
      return deckSlideOp(placeOf(p), history, op)
    },
    'slides.reorder': (p) => {
      const order = orderOf(p.order)
      // The history goes along because a reorder gives slides new file names, and the recorded
      // edits must stay with their slides.
      return reorderSlides(liveDeckDir(cwdOf(p.sessionKey), p.deck), history, order)
    },

    'slides.assets': ({ sessionKey, deck }) => {
      const cwd = cwdOf(sessionKey)
      return { assets: listAssets(cwd, deckDir(cwd, deck)) }
    },
    'slides.addAsset': ({ sessionKey, deck, name, data }) => {
      const cwd = cwdOf(sessionKey)
      return addAsset(cwd, name, data, liveDeckDir(cwd, deck), false)
    },
    'slides.addUpload': ({ sessionKey, deck, upload }) => {
      // The `try` starts before the folder lookups, so the upload is also ended when the
      // conversation or the deck cannot be found.
      try {
        const cwd = cwdOf(sessionKey)
        const dir = liveDeckDir(cwd, deck)
        return attachments.takeUploads([upload], ([file]) => {
          // The size is checked before the file is read, so a file that is too large is never
          // loaded and encoded.
          if (!file || file.ref.size > MAX_ASSET_BYTES) throw new Error(ASSET_COPY.assetTooBig)
          const added = addAsset(cwd, file.ref.name, readFileSync(file.path, 'base64'), dir, false)
          // Comes after `addAsset`, so the uploaded file is removed only once the deck has its own
          // copy. If adding throws, this line is not reached.
          attachments.remove([file.ref.id])
          return added
        })
      } finally {
        // Runs after a success as well as after a failure.
        attachments.abortUpload(upload)
      }
    },

    'slides.create': ({ sessionKey, deck, title, size }) => ({
      deck: createDeck(cwdOf(sessionKey), deck, title, size),
    }),
    'slides.rename': ({ sessionKey, deck, title }) => ({ deck: renameDeck(cwdOf(sessionKey), deck, title) }),
    'slides.copy': async ({ sessionKey, deck }) => ({ deck: await copyDeck(cwdOf(sessionKey), deck) }),
    'slides.remove': ({ sessionKey, deck }) => removeDeck(cwdOf(sessionKey), deck),
    'slides.restoreDeck': ({ sessionKey, trashed }) => restoreDeck(cwdOf(sessionKey), trashed),
    'slides.import': async ({ sessionKey, deck }) => {
      const result = await importDeck(cwdOf(sessionKey), deck)
      // A successful import has no `conflict` field, so the default writes an explicit false to
      // the log. A conflict is logged too, with `to` as null and 0 slides, while an import that
      // throws leaves no entry.
      const { deck: to, slides, conflict = false } = result
      log('slides.import', sessionKey, { deck, to, slides, conflict })
      return result
    },
  }
}
