import type { DesignFrame } from '@pelmoria/contract'
import { type DragEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { classes, EllipsisIcon, tooltip } from '../../kit'
import { COMMENT_COPY } from '../comments'
import { type RemoteDeck, SlideThumbnail } from '../store'
import { EDITOR_COPY } from './texts'

const MENU_GAP = 4
const SCROLL_MARGIN = 8

interface Props {
  store: RemoteDeck
  slides: readonly DesignFrame[]
  current: string
  folded: boolean
  thumb: number
  busy: boolean
  /** Increases with each slide action or reorder, so that the strip shows and focuses the current slide again. */
  actionCount: number
  /** True while the arrow keys move the elements that are selected on the stage. */
  arrowsTaken: boolean
  /** The slide whose menu is open. */
  menuOf: string | undefined
  onPick(name: string): void
  onMove(from: number, to: number): void
  /** Opens the slide's menu at a point of the window; without one, closes it. */
  onMenu(name: string, at?: { x: number; y: number }): void
}

export const SlideStrip = (props: Props) => {
  const { slides, current, folded, busy, onPick, onMove, onMenu } = props
  const strip = useRef<HTMLOListElement>(null)
  const [drag, setDrag] = useState<{ name: string; over: number }>()
  const placeOf = (wanted: string | undefined) => slides.findIndex(({ name }) => name === wanted)
  const place = placeOf(current)
  // Looked up by name, since the position of the dragged slide can change during the drag.
  const from = placeOf(drag?.name)

  // Not `scrollIntoView`, which would also scroll a narrow window away from the chat.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a renumbering the focused button is another slide's
  useEffect(() => {
    const list = strip.current
    const item = list?.children[place]
    if (!list || !(item instanceof HTMLElement)) return
    const least = item.offsetTop + item.offsetHeight + SCROLL_MARGIN - list.clientHeight
    list.scrollTop = Math.min(Math.max(list.scrollTop, least), item.offsetTop - SCROLL_MARGIN)
    if (list.contains(document.activeElement)) item.querySelector('button')?.focus({ preventScroll: true })
  }, [place, props.actionCount])

  const keyDown = (event: KeyboardEvent, index: number) => {
    const to = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: slides.length - 1 }[event.key]
    if (to === undefined || event.ctrlKey || event.metaKey || (props.arrowsTaken && !event.altKey)) return
    event.preventDefault()
    if (!event.altKey) onPick(slides[to]?.name ?? current)
    else if (event.key.startsWith('Arrow')) onMove(index, to)
  }

  const dragHandlers = (name: string, index: number) => ({
    draggable: !busy,
    onDragStart(event: DragEvent) {
      event.dataTransfer.setData('text/plain', name)
      event.dataTransfer.effectAllowed = 'move'
      setDrag({ name, over: index })
    },
    onDragOver(event: DragEvent) {
      if (!drag) return
      event.preventDefault()
      if (drag.over !== index) setDrag({ ...drag, over: index })
    },
    onDrop(event: DragEvent) {
      if (!drag) return
      event.preventDefault()
      setDrag(undefined)
      onMove(from, index)
    },
    onDragEnd: () => setDrag(undefined),
  })

  return (
    <ol
      ref={strip}
      {...tooltip(EDITOR_COPY.stripHint, 'right')}
      aria-label={EDITOR_COPY.strip}
      data-slide-strip
      data-takes-keys
      data-near-root
      className="relative shrink-0 overflow-x-hidden overflow-y-auto border-r py-1.5 select-none [scrollbar-gutter:stable]"
    >
      {slides.map((slide, index) => (
        <li
          key={slide.name}
          {...dragHandlers(slide.name, index)}
          data-slide-name={slide.name}
          onContextMenu={(event) => {
            event.preventDefault()
            onMenu(slide.name, { x: event.clientX, y: event.clientY })
          }}
          className={classes(
            'group relative flex gap-1.5 border-y-2 border-transparent pr-1',
            folded ? 'py-0.5 pl-3' : 'py-1 pl-1',
            from === index && 'opacity-50',
            drag?.over === index && index < from && 'border-t-accent-text',
            drag?.over === index && index > from && 'border-b-accent-text',
          )}
        >
          <StripItem {...props} slide={slide} n={index + 1} onKeyDown={(event) => keyDown(event, index)} />
        </li>
      ))}
    </ol>
  )
}

type ItemProps = Pick<Props, 'store' | 'current' | 'folded' | 'thumb' | 'onPick'> &
  Partial<Pick<Props, 'menuOf' | 'onMenu'>> & {
    slide: DesignFrame
    n: number
    /** No number stands beside the thumbnail. */
    unnumbered?: boolean
    onKeyDown?(event: KeyboardEvent): void
  }

export const StripItem = ({
  store,
  slide,
  n,
  folded,
  thumb,
  onPick,
  onMenu,
  onKeyDown,
  ...strip
}: ItemProps) => {
  const { name, hidden } = slide
  const isCurrent = name === strip.current
  const menuOpen = name === strip.menuOf
  const comments = slide.html ? slide.comments.length : (store.item(name)?.comments ?? 0)
  // The Tab key reaches only the current slide and its menu; the arrows move between the slides.
  const tabIndex = isCurrent ? 0 : -1

  return (
    <>
      {!folded && !strip.unnumbered && (
        <span className="flex w-5 flex-col items-end text-xs text-muted-foreground tabular-nums">
          <span className={classes(isCurrent && 'font-semibold text-foreground')}>{n}</span>
          {hidden && (
            <span role="img" {...tooltip(EDITOR_COPY.hidden)} aria-label={EDITOR_COPY.hidden}>
              ◐
            </span>
          )}
        </span>
      )}
      <button
        type="button"
        {...tooltip(name, 'right')}
        aria-current={isCurrent}
        tabIndex={tabIndex}
        onClick={() => onPick(name)}
        onKeyDown={onKeyDown}
        className={classes(
          folded ? 'size-8 rounded-full text-xs font-medium tabular-nums' : 'overflow-hidden rounded-lg',
          folded && (isCurrent ? 'bg-primary text-primary-foreground' : 'bg-muted hover:bg-selected'),
          folded && hidden && 'opacity-40',
          !folded &&
            (isCurrent
              ? 'ring-2 ring-accent-text ring-offset-1 ring-offset-background'
              : 'ring ring-border hover:ring-muted-foreground'),
        )}
      >
        <span className="sr-only">{hidden ? EDITOR_COPY.hiddenSlide(n) : EDITOR_COPY.slide(n)}</span>
        {folded ? (
          <span aria-hidden>{n}</span>
        ) : (
          <span aria-hidden className={classes('block', hidden && 'opacity-40')}>
            <SlideThumbnail frame={slide} loaded={slide.html !== ''} n={n} width={thumb} hold={store.hold} />
          </span>
        )}
      </button>
      {comments > 0 && (
        <span
          role="img"
          {...tooltip(COMMENT_COPY.thumb(comments))}
          aria-label={COMMENT_COPY.thumb(comments)}
          className={classes(
            'absolute min-w-4 rounded-full bg-foreground px-1 text-center text-xs text-background ring ring-background',
            folded ? '-top-0.5 right-0' : 'right-2 bottom-2',
          )}
        >
          {comments}
        </span>
      )}
      {!folded && onMenu && (
        <button
          type="button"
          {...tooltip(EDITOR_COPY.menu(n))}
          aria-label={EDITOR_COPY.menu(n)}
          aria-haspopup="menu"
          aria-expanded={menuOpen}
          data-slide-menu-toggle={menuOpen || undefined}
          tabIndex={tabIndex}
          onClick={({ currentTarget }) => {
            const { left, bottom } = currentTarget.getBoundingClientRect()
            onMenu(name, menuOpen ? undefined : { x: left, y: bottom + MENU_GAP })
          }}
          className="absolute top-1.5 right-1.5 grid size-6 place-items-center rounded-full border bg-background opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100"
        >
          <EllipsisIcon size={14} />
        </button>
      )}
    </>
  )
}
