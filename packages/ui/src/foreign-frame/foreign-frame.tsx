import {
  type HTMLAttributes,
  type Ref,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Button } from '../kit'
import { ForeignPage, type PageHost, type Trouble } from './foreign-page'
import { RateLimit } from './rate-limit'
import { FOREIGN_FRAME_COPY } from './texts'

export interface ForeignPageRef {
  post(message: object): void
  focus(): void
  /** Whether the person has just acted in the page. Each act counts once. */
  consumeAct(): boolean
}

/** In a frame of this width, an error message has its normal font size. */
const MESSAGE_WIDTH = 640

/**
 * Limits how often a page may start: ten times at once, then every ten seconds. An endless reload would keep a
 * processor core busy.
 */
const newStartLimit = () => new RateLimit(10, 0.0001)

type Props = Pick<PageHost, 'name' | 'page' | 'onMessage'> &
  Partial<Pick<PageHost, 'sandbox' | 'loads' | 'keptAs' | 'onLeft'>> &
  HTMLAttributes<HTMLDivElement> & {
    ref?: Ref<ForeignPageRef>
    /** The page takes input. */
    live?: boolean
    /** The page is shown like a picture, so an error message has no button to reload it. */
    still?: boolean
  }

/**
 * Shows a page that an AI or a stranger wrote, isolated from the window and from all other pages. If it hangs, crashes
 * or floods the window with messages, an error message replaces it. New content needs a new `key`. Style and size apply
 * to the box around the page.
 */
export const ForeignFrame = ({
  ref,
  name,
  page,
  sandbox = 'allow-scripts',
  loads = Number.POSITIVE_INFINITY,
  keptAs,
  live = true,
  still,
  onMessage,
  onLeft,
  style,
  ...box
}: Props) => {
  const element = useRef<HTMLDivElement>(null)
  const shown = useRef<ForeignPage>(null)
  const [restarts, setRestarts] = useState(0)
  const [starts, setStarts] = useState(newStartLimit)
  const [trouble, setTrouble] = useState<{ kind: Trouble; zoom: number }>()
  const restart = () => {
    setTrouble(undefined)
    setRestarts((count) => count + 1)
  }

  const open = useEffectEvent((box: HTMLElement) =>
    ForeignPage.open(box, { name, page, sandbox, loads, starts, keptAs, ...host }),
  )
  const host = {
    isLive: useEffectEvent(() => live),
    onMessage: useEffectEvent(onMessage),
    onLeft: useEffectEvent(onLeft ?? restart),
    onTrouble: useEffectEvent((kind?: Trouble) => {
      // A slide is laid out large and then scaled down, so its error message must be larger.
      const zoom = Math.max(1, (element.current?.offsetWidth ?? 0) / MESSAGE_WIDTH)
      setTrouble(kind && { kind, zoom })
    }),
  }
  // A layout effect, so that the page cannot send a message before there is a listener.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each restart renders a new element to open the page in
  useLayoutEffect(() => {
    if (!element.current) return
    const opened = open(element.current)
    shown.current = opened
    return () => opened.close()
  }, [restarts])
  useImperativeHandle(
    ref,
    () => ({
      post: (message) => shown.current?.post(message),
      focus: () => element.current?.focus(),
      consumeAct: () => shown.current?.consumeAct() === true,
    }),
    [],
  )

  return (
    <div
      {...box}
      key={restarts}
      ref={element}
      data-foreign-frame={name}
      tabIndex={live ? undefined : -1}
      style={{ overflow: 'clip', pointerEvents: live ? 'auto' : 'none', ...style }}
    >
      {trouble && (
        <div
          role="alert"
          style={{ zoom: trouble.zoom }}
          className="flex h-full flex-wrap content-center items-center justify-center gap-2 bg-background p-1 text-center text-foreground"
        >
          <span className="min-w-0 truncate">{FOREIGN_FRAME_COPY.trouble[trouble.kind](name)}</span>
          {!still && (
            <Button
              size="sm"
              className="pointer-events-auto"
              onClick={(event) => {
                event.stopPropagation() // In a slide show, a click goes to the next slide.
                setStarts(newStartLimit)
                restart()
              }}
            >
              {FOREIGN_FRAME_COPY.reload}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
