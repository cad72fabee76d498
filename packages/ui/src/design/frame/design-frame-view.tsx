import {
  DESIGN_VIEW_HEIGHT,
  type DesignHostMessage,
  type DesignMessage,
  type DesignMode,
  type MorphRect,
  type SiteEmbed,
} from '@pelmoria/contract'
import { type CSSProperties, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { ForeignFrame, type ForeignPageRef, sandboxUrl } from '../../foreign-frame'
import { pageKey } from './page-key'
import { layable, readDesignMessage } from './read-message'
import { SiteFrame } from './site-frame'

export type DesignFrameViewProps = {
  /** If its `height` is null, the frame is as high as the page reports, whatever the `height` below. */
  frame: { name: string; html: string; updatedAt: number; height?: number | null }
  /** The page is laid out at this size; scale the box around it to show it smaller. */
  width: number
  height: number
  /** The page takes pointer input. */
  live: boolean
  /** The page no longer takes input. It reports "left" after everything that the person did before. */
  leaving?: boolean
  /** Styles of the frame element, which override the others. */
  style?: CSSProperties
  mode?: DesignMode
  /** The scale at which the page is shown, so that outlines and the handle keep their size on screen. */
  scale?: number
  /** The step of the page's build-up to show; all steps when absent. */
  step?: number
  /** The elements to select. */
  select?: readonly number[]
  /** The elements whose boxes the page reports. */
  pins?: readonly number[]
  /** Shifts the selection, once for each `seq`. */
  nudge?: { dx: number; dy: number; seq: number }
  /** Starts editing the text of element `at` in touch mode. A new object starts it again. */
  editText?: { at: number }
  /** Animates shared elements from these boxes to their own, once for each `seq`. */
  morph?: { from: readonly MorphRect[]; ms: number; seq: number }
  /**
   * Shows the websites that the page embeds, on top of it. To hide them, pass false: a change to undefined would reload
   * the page.
   */
  embeds?: boolean
  /** The page lies on a canvas, so it forwards the wheel and touch gestures that move the canvas. */
  onCanvas?: boolean
  onMessage?: (message: DesignMessage) => void
}

/** A page that an AI designed, in a frame that reaches nothing of the application. */
export const DesignFrameView = ({
  frame,
  width,
  height,
  live,
  leaving = false,
  style,
  mode = 'view',
  scale,
  step,
  select,
  pins,
  nudge,
  editText,
  morph,
  embeds,
  onCanvas = false,
  onMessage,
}: DesignFrameViewProps) => {
  const element = useRef<ForeignPageRef>(null)
  const content = useMemo(() => pageKey(frame.html), [frame.html])
  // A sandbox page can be written only once, so a changed frame needs a new element.
  const key = `${frame.name}:${frame.updatedAt}:${content}`
  const autoHeight = frame.height === null
  const [measured, setMeasured] = useState<{ key: string; height: number }>()
  const ownHeight = measured?.key === key ? measured.height : DESIGN_VIEW_HEIGHT
  const [sites, setSites] = useState<{ content: string; items: SiteEmbed[] }>()

  /** The page's `window.name`. A reload creates a new frame, but the page may use the name to recognise the reload. */
  const lastName = useRef({ key, name: '' })
  const reportedSelection = useRef<string>(undefined)
  const typing = useRef<Extract<DesignMessage, { type: 'typing' }>['words']>(null)

  const post = (message: DesignHostMessage) => element.current?.post(message)

  const sendSettings = () => {
    post({ type: 'pelmoria-design:mode', mode })
    if (step !== undefined) post({ type: 'pelmoria-design:step', step })
    if (select) post({ type: 'pelmoria-design:select', ats: select })
    if (pins) post({ type: 'pelmoria-design:boxes', ats: pins })
  }

  const sendScale = () => {
    if (scale !== undefined) post({ type: 'pelmoria-design:scale', scale })
  }

  const handleMessage = (data: unknown) => {
    const message = readDesignMessage(data)
    if (!message) return
    switch (message.type) {
      case 'ready':
        setMeasured(undefined)
        typing.current = null
        if (lastName.current.key !== key) lastName.current = { key, name: '' }
        post({
          type: 'pelmoria-design:render',
          html: frame.html,
          mode,
          step,
          autoHeight,
          onCanvas,
          name: lastName.current.name,
        })
        break
      case 'unload':
        lastName.current = { key, name: message.name }
        break
      case 'live':
        sendScale()
        sendSettings()
        break
      case 'selection':
        reportedSelection.current = message.items.map(({ at }) => at).join()
        break
      case 'height':
        setMeasured({ key, height: message.height })
        break
      case 'typing':
        typing.current = message.words
        break
      case 'edit':
        typing.current = null
        break
      case 'embeds': {
        // Leave out the application's own pages. In the desktop's window, the sandbox pages have another origin than
        // the rest.
        const sandboxOrigin = new URL(sandboxUrl('design-sandbox'), location.href).origin
        setSites({
          content,
          items: layable(layable(message.items, location.origin), sandboxOrigin),
        })
      }
    }
    onMessage?.(message)
  }

  // When the page is removed while the person types, it cannot report the text itself.
  const reportTypedText = useEffectEvent(() => {
    if (typing.current) onMessage?.({ type: 'edit', ...typing.current })
  })
  useEffect(() => () => reportTypedText(), [])

  useOnChange(JSON.stringify([mode, step, pins]), sendSettings)
  useOnChange(select?.join(), () => {
    // Do not send a selection back to the page that reported it: the page might have selected something else by then.
    if (select && select.join() !== reportedSelection.current)
      post({ type: 'pelmoria-design:select', ats: select })
  })
  useOnChange(scale, sendScale)
  useOnChange(leaving, () => {
    // Ask the page to leave only after the frame is rendered as untouchable. Until then the browser still delivers
    // presses to it.
    if (leaving) requestAnimationFrame(() => setTimeout(() => post({ type: 'pelmoria-design:leave' })))
  })
  useOnChange(nudge?.seq, () => {
    if (nudge) post({ type: 'pelmoria-design:nudge', dx: nudge.dx, dy: nudge.dy })
  })
  useOnChange(morph?.seq, () => {
    if (morph?.from.length) post({ type: 'pelmoria-design:morph', from: morph.from, ms: morph.ms })
  })
  const sentEditText = useRef(editText)
  useOnChange(editText, () => {
    if (!editText || editText === sentEditText.current) return
    sentEditText.current = editText
    element.current?.focus() // The page may not take the focus by itself.
    post({ type: 'pelmoria-design:editText', at: editText.at })
  })

  const page = (
    <ForeignFrame
      key={key}
      ref={element}
      name={frame.name}
      page="design-sandbox"
      live={live}
      still={!onMessage}
      onMessage={handleMessage}
      style={{
        width,
        // A page is at least as high as its frame. It starts in a low frame, so that its own height can be measured.
        height: autoHeight ? ownHeight : height,
        // The page looks as it would by itself, whatever the application's theme.
        colorScheme: 'light',
        background: 'Canvas',
        ...style,
      }}
    />
  )
  if (embeds === undefined) return page

  const shownSites = embeds && sites?.content === content ? sites.items : []
  return (
    <div style={{ position: 'relative', overflow: 'hidden', width, height }}>
      {page}
      {shownSites.map((site, place) => (
        <SiteFrame
          // biome-ignore lint/suspicious/noArrayIndexKey: a page may embed the same address twice
          key={`${place}:${site.url}`}
          site={site}
          touchable={mode === 'view'}
        />
      ))}
    </div>
  )
}

/** Runs the latest `run` whenever the value changes, but not for the first one. */
const useOnChange = (value: unknown, run: () => void) => {
  const last = useRef(value)
  const onChange = useEffectEvent(run)
  useEffect(() => {
    if (Object.is(last.current, value)) return
    last.current = value
    onChange()
  }, [value])
}
