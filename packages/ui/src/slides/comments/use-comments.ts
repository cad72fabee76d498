import {
  type CommentEdit,
  cut,
  type DesignFrame,
  type DesignMessage,
  type ElementBox,
} from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { draftKeyOf, keptState } from '../../unsaved'
import { mapSelection } from '../source'
import { type RemoteDeck, slideHeight, useHold } from '../store'
import { RenameTrail } from '../writes'
import type { CommentChange, CommentDraft } from './comment-layer'
import { regionShare } from './placement'
import { COMMENT_COPY } from './texts'
import { useAway } from './use-away'

const LABEL_TEXT = 30

interface Options {
  store: RemoteDeck
  slides: readonly DesignFrame[]
  /** The current slide's name. */
  name: string
  /** Undefined until the slide has been read. */
  page: DesignFrame | undefined
  /** The slide's identity (`RenameTrail.slideOf`). Undefined as long as `page` is. */
  slide: string | undefined
  /** Comment mode is on. */
  on: boolean
  busy: boolean
  /** The open comment list loads at most this many of the slides that have comments. No limit by default. */
  listHolds?: number
  onEnterMode(): void
  onPick(name: string): void
  /** Returns whether the comment was saved. */
  onComment(frame: DesignFrame, at: number, edit: CommentEdit): Promise<boolean>
  onSay(text: string): void
  onAsk?(text: string): void
}

/** The state behind a screen's `CommentLayer` and `CommentList`. */
export const useComments = (options: Options) => {
  const { store, name, page, slide, on, onPick, onComment, onSay, onAsk, ...host } = options
  /** At most one draft for each slide. A draft with text stays while the person looks at another slide. */
  const [drafts, setDrafts] = useState<readonly CommentDraft[]>([])
  /** Unsaved texts, by the `textBoxId` of a draft or the id of a comment. */
  const [unsavedTexts] = useState(() => new Map<number | string, string>())
  const [open, setOpen] = useState<string | null>(null)
  /** The comment to open once its slide is shown in comment mode. */
  const [toOpen, setToOpen] = useState<string | null>(null)
  const [presses, setPresses] = useState(0)
  const [measured, setMeasured] = useState<{ html: string; boxes: ElementBox[] }>()
  const [writing, setWriting] = useState(false)
  const [listOpen, setListOpen] = useState(false)
  const list = useRef<HTMLDivElement>(null)
  const busy = writing || host.busy
  const closeList = () => setListOpen(false)
  useAway(listOpen, list, closeList)

  const commented = store.outline?.slides.filter((slide) => slide.comments > 0) ?? []
  const count = commented.reduce((sum, slide) => sum + slide.comments, 0)
  useHold(store.hold, listOpen ? commented.slice(0, host.listHolds).map((slide) => slide.name) : [])

  const [shown, setShown] = useState({ name, on })
  if (shown.name !== name || shown.on !== on) {
    setShown({ name, on })
    setDrafts(drafts.filter(({ textBoxId }) => unsavedTexts.get(textBoxId)))
    setOpen(toOpen)
    setToOpen(null)
  }

  // A copied slide has the same id, since `slideOf` compares the HTML. While the draft's own slide still exists under
  // its name, the draft belongs only to that one.
  const ownSlideExists = (draft: CommentDraft) =>
    host.slides.some((one) => one.name === draft.name && RenameTrail.of(store).slideOf(one) === draft.slide)
  const draft =
    (on && drafts.find((one) => one.slide === slide && (one.name === name || !ownSlideExists(one)))) || null

  // Unsaved text of a new comment survives leaving the deck. The next place that is picked in this deck gets it.
  const keptKey = `${draftKeyOf(store.client, store.sessionKey)}:comment-${store.deck}`
  const keptText = keptState(keptKey, { text: '' })
  const keepUnsavedText = useEffectEvent(() => {
    const unsaved = writing ? drafts.filter((one) => one !== draft) : drafts
    const text = unsaved.map(({ textBoxId }) => unsavedTexts.get(textBoxId)).findLast(Boolean)
    if (text) keptText.set({ text })
  })
  useEffect(() => () => keepUnsavedText(), [])

  const drop = (dropped: CommentDraft | null) => {
    if (!dropped) return
    unsavedTexts.delete(dropped.textBoxId)
    setDrafts((now) => now.filter((one) => one !== dropped))
  }

  /** Opens a comment, or closes the open one for null, unless that would lose unsaved text. Returns whether it did. */
  const openOther = (id: string | null) => {
    const mustStayOpen =
      open !== null && unsavedTexts.has(open) && page?.comments.some((comment) => comment.id === open)
    // A new number gives the text box the focus back.
    if (mustStayOpen) setPresses(presses + 1)
    else setOpen(id)
    if (!mustStayOpen && id && draft && !unsavedTexts.get(draft.textBoxId)) drop(draft)
    return !mustStayOpen
  }

  const write = async (frame: DesignFrame, at: number, edit: CommentEdit) => {
    if (busy) return false
    setWriting(true)
    return onComment(frame, at, edit).finally(() => setWriting(false))
  }

  const saveDraft = async (text: string) => {
    if (!draft || !page) return
    const { html, region } = draft
    const [at] = draft.at === null ? [0] : mapSelection(html, page.html, [draft.at])
    // Keep the draft: the next place that the person picks gets its text.
    if (at === undefined) onSay(COMMENT_COPY.moved)
    else if (await write(page, at, region ? { text, region } : { text })) drop(draft)
  }

  /** Returns whether the frame's message was one about comments. */
  const onMessage = (message: DesignMessage): boolean => {
    if (!page || !slide) return false
    if (message.type !== 'boxes' && message.type !== 'picked' && message.type !== 'region') return false
    const { html } = page
    if (message.type === 'boxes') setMeasured({ html, boxes: message.items })
    else if (on && openOther(null)) {
      // No comment is open any more, so begin a draft at the picked place. It keeps the previous draft's text, unless
      // that text is being saved.
      const textBoxId =
        draft && !writing ? draft.textBoxId : 1 + Math.max(0, ...drafts.map((one) => one.textBoxId))
      /** Puts the draft at this place. If it has no text yet, it gets the one that was left unsaved in this deck. */
      const placeDraft = (place: Pick<CommentDraft, 'at' | 'region' | 'label'>) => {
        const { text } = keptText.get()
        if (text && !unsavedTexts.get(textBoxId)) {
          unsavedTexts.set(textBoxId, text)
          keptText.set({ text: '' })
        }
        setDrafts([...drafts.filter((one) => one !== draft), { name, slide, html, textBoxId, ...place }])
      }
      if (message.type === 'region') {
        const region = regionShare(message, page.width, slideHeight(page))
        placeDraft({ at: null, region, label: COMMENT_COPY.onRegion })
      } else if (message.at === null) onSay(COMMENT_COPY.noElement)
      else {
        const text = message.text && ` "${cut(message.text, LABEL_TEXT)}"`
        placeDraft({ at: message.at, label: `<${message.tag}>${text}` })
      }
    }
    return true
  }

  const goTo = (slideName: string, id: string) => {
    closeList()
    if (slideName === name && on) return void openOther(id)
    setToOpen(id)
    if (!on) host.onEnterMode()
    if (slideName !== name) onPick(slideName)
  }

  // The draft's element is measured too, so that its box opens beside it.
  const anchored = [...(page?.comments ?? []), ...(draft?.html === page?.html && draft ? [draft] : [])]
  return {
    /** The elements whose boxes the frame must report. */
    pins: on ? anchored.flatMap(({ at }) => at ?? []) : undefined,
    onMessage,
    /** A draft or a comment is open. */
    boxOpen: on && (draft !== null || open !== null),
    /** Closes the open comment or draft, and discards its unsaved text. */
    closeBoxes() {
      if (open === null) return drop(draft)
      unsavedTexts.delete(open)
      setOpen(null)
    },
    listOpen,
    counter: { count, open: listOpen, onToggle: () => setListOpen(!listOpen) },
    layer: {
      boxes: measured && measured.html === page?.html ? measured.boxes : [],
      draft,
      unsavedTexts,
      open,
      presses,
      busy,
      onOpen: openOther,
      onCancelDraft: () => drop(draft),
      onSaveDraft: saveDraft,
      onChange: async (change: CommentChange) => page !== undefined && write(page, 0, change),
    },
    list: {
      ref: list,
      slides: host.slides,
      total: count,
      busy,
      onClose: closeList,
      onGo: goTo,
      onRemove: (slide: DesignFrame, id: string) => write(slide, 0, { remove: id }),
      onAsk:
        onAsk &&
        ((text: string) => {
          closeList()
          onAsk(text)
        }),
    },
  }
}
