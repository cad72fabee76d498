import {
  type CommentEdit,
  cut,
  type DesignFrame,
  type DesignMessage,
  type ElementBox,
} from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { mapSelection } from '../source'
import { slideHeight } from '../store'
import type { CommentChange, CommentDraft } from './comment-layer'
import { regionShare } from './placement'
import { COMMENT_COPY } from './texts'
import { useAway } from './use-away'

const LABEL_TEXT = 30

interface Options {
  /** The current slide's name, and its page once that has been read. */
  name: string
  page: DesignFrame | undefined
  /** Comment mode is on. */
  on: boolean
  busy: boolean
  onEnterMode(): void
  onPick(name: string): void
  /** Answers whether it was written. */
  onComment(frame: DesignFrame, at: number, edit: CommentEdit): Promise<boolean>
  onSay(text: string): void
  onAsk?(text: string): void
}

/** The state behind a screen's `CommentLayer` and `CommentList`. */
export const useComments = ({ name, page, on, onPick, onComment, onSay, onAsk, ...host }: Options) => {
  const [draft, setDraft] = useState<CommentDraft | null>(null)
  const [open, setOpen] = useState<string | null>(null)
  const [toOpen, setToOpen] = useState<string | null>(null)
  /** The comment whose changed words are not saved. */
  const [unsaved, setUnsaved] = useState<string | null>(null)
  const [presses, setPresses] = useState(0)
  const [measured, setMeasured] = useState<{ html: string; boxes: ElementBox[] }>()
  const [writing, setWriting] = useState(false)
  const [listOpen, setListOpen] = useState(false)
  const list = useRef<HTMLDivElement>(null)
  const busy = writing || host.busy
  const closeList = () => setListOpen(false)
  useAway(listOpen, list, closeList)

  const [shown, setShown] = useState({ name, on })
  if (shown.name !== name || shown.on !== on) {
    setShown({ name, on })
    setDraft(null)
    setOpen(toOpen)
    setToOpen(null)
    setUnsaved(null)
  }

  /** Opens a comment or none, unless that would lose words. Answers whether it did. */
  const openOther = (id: string | null) => {
    const keeps =
      unsaved !== null && unsaved === open && page?.comments.some((comment) => comment.id === open)
    if (keeps) setPresses(presses + 1)
    else setOpen(id)
    return !keeps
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
    if (at === undefined) onSay(COMMENT_COPY.moved)
    else if (!(await write(page, at, region ? { text, region } : { text }))) return
    setDraft((now) => (now === draft ? null : now))
  }

  /** Answers whether the frame's message was one about comments. */
  const onMessage = (message: DesignMessage): boolean => {
    if (!page || (message.type !== 'boxes' && message.type !== 'picked' && message.type !== 'region'))
      return false
    const { html } = page
    if (message.type === 'boxes') setMeasured({ html, boxes: message.items })
    else if (on && openOther(null)) {
      // Words that are being saved stay with their own draft.
      const box = (draft?.box ?? 0) + (writing ? 1 : 0)
      if (message.type === 'region') {
        const region = regionShare(message, page.width, slideHeight(page))
        setDraft({ html, at: null, region, label: COMMENT_COPY.onRegion, box })
      } else if (message.at === null) onSay(COMMENT_COPY.noElement)
      else {
        const words = message.text && ` "${cut(message.text, LABEL_TEXT)}"`
        setDraft({ html, at: message.at, label: `<${message.tag}>${words}`, box })
      }
    }
    return true
  }

  const goTo = (slide: string, id: string) => {
    closeList()
    setDraft(null)
    if (slide === name && on) return void openOther(id)
    setToOpen(id)
    if (!on) host.onEnterMode()
    if (slide !== name) onPick(slide)
  }

  // The draft's element is measured too, so that its box opens beside it.
  const anchored = [...(page?.comments ?? []), ...(draft?.html === page?.html && draft ? [draft] : [])]
  return {
    /** For the frame: the elements whose boxes it reports. */
    pins: on ? anchored.flatMap(({ at }) => at ?? []) : undefined,
    onMessage,
    /** A draft or a comment is open. */
    boxOpen: on && (draft !== null || open !== null),
    closeBoxes() {
      setDraft(null)
      setOpen(null)
      setUnsaved(null)
    },
    listOpen,
    toggleList: () => setListOpen(!listOpen),
    layer: {
      boxes: measured && measured.html === page?.html ? measured.boxes : [],
      draft,
      open,
      presses,
      busy,
      onOpen: openOther,
      onUnsaved: (is: boolean) => setUnsaved(is ? open : null),
      onCancelDraft: () => setDraft(null),
      onSaveDraft: saveDraft,
      onChange: async (change: CommentChange) => page !== undefined && write(page, 0, change),
    },
    list: {
      ref: list,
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
