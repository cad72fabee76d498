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

/** The width in which the line about a trouble has its usual size. */
const LINE_W = 640

/** A page that reloads itself more often would keep a processor core busy without end. */
const newStarts = () => new RateLimit(10, 0.0001)

type Props = Pick<PageHost, 'name' | 'page' | 'onMessage'> &
  Partial<Pick<PageHost, 'sandbox' | 'loads' | 'keptAs' | 'onLeft'>> &
  HTMLAttributes<HTMLDivElement> & {
    ref?: Ref<ForeignPageRef>
    /** Takes input. */
    live?: boolean
    /** A picture of the page, in which nothing can be pressed. */
    still?: boolean
  }

/**
 * Shows a page that an AI or a stranger wrote. It reaches nothing of the window and none of the other pages in it, and
 * when it hangs, crashes or floods the window, a line says so in its place. Give it a new key for a new content: a page
 * takes only one. Its box carries the size and the looks.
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
  const [life, setLife] = useState(0)
  const [starts, setStarts] = useState(newStarts)
  const [trouble, setTrouble] = useState<{ kind: Trouble; zoom: number }>()
  const restart = () => {
    setTrouble(undefined)
    setLife((count) => count + 1)
  }

  const open = useEffectEvent((box: HTMLElement) =>
    ForeignPage.open(box, { name, page, sandbox, loads, starts, keptAs, ...host }),
  )
  const host = {
    isLive: useEffectEvent(() => live),
    onMessage: useEffectEvent(onMessage),
    onLeft: useEffectEvent(onLeft ?? restart),
    onTrouble: useEffectEvent((kind?: Trouble) => {
      // A slide is large, and shown smaller.
      const zoom = Math.max(1, (element.current?.offsetWidth ?? 0) / LINE_W)
      setTrouble(kind && { kind, zoom })
    }),
  }
  // Before the browser goes on, so that the page cannot speak too early.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each life has an element of its own
  useLayoutEffect(() => {
    if (!element.current) return
    const opened = open(element.current)
    shown.current = opened
    return () => opened.close()
  }, [life])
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
      key={life}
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
                event.stopPropagation() // In a show a click leads to the next slide.
                setStarts(newStarts)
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
