import { type DeckLayout, type DesignFrame, SLIDE_TRANSITIONS, type SlideAction } from '@pelmoria/contract'
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { classes, MenuItem, rovingList, tooltip, useWindowEvent } from '../../kit'
import { useAway } from '../comments'
import { StillSlide, slideHeight } from '../store'
import { EDITOR_COPY } from './texts'

const LAYOUT_W = 112
const PICKER_W = 400
const EDGE = 4

/** The room that a menu needs to the right of its point and below it. */
const MENU_ROOM = { w: 230, h: 360 }

/** A slide's menu, or the layout picker that took its place. `x` and `y` lie inside the editor. */
export type SlidePopup = { x: number; y: number } & (
  | { kind: 'menu'; name: string }
  | { kind: 'layouts'; after: string | null; above: boolean }
)

export const menuAt = (name: string, point: { x: number; y: number }, editor: DOMRect): SlidePopup => ({
  kind: 'menu',
  name,
  x: Math.max(EDGE, Math.min(point.x - editor.left, editor.width - MENU_ROOM.w)),
  y: Math.max(EDGE, Math.min(point.y - editor.top, editor.height - MENU_ROOM.h)),
})

interface Props {
  popup: SlidePopup
  slides: readonly DesignFrame[]
  onLayouts(): Promise<DeckLayout[]>
  onAct(action: SlideAction): void
  onChange(popup: SlidePopup | undefined): void
}

export const SlidePopups = ({ popup, ...props }: Props) =>
  popup.kind === 'menu' ? (
    <SlideMenu key={popup.name} {...props} {...popup} />
  ) : (
    <LayoutPicker {...props} {...popup} />
  )

type PopupProps<Kind> = Omit<Props, 'popup'> & Extract<SlidePopup, { kind: Kind }>

const SlideMenu = ({ name, x, y, slides, onAct, onChange }: PopupProps<'menu'>) => {
  const index = slides.findIndex((slide) => slide.name === name)
  const slide = slides[index]
  if (!slide) return null
  const close = () => onChange(undefined)
  const add = (above: boolean) =>
    onChange({ kind: 'layouts', x, y, above, after: above ? (slides[index - 1]?.name ?? null) : name })
  const chosen = slide.transition ?? 'fade'

  return (
    <Floating
      role="menu"
      aria-label={EDITOR_COPY.menu(index + 1)}
      onClose={close}
      style={{ left: x, top: y }}
      className="menu w-55"
    >
      <MenuRow onClick={() => add(true)}>{EDITOR_COPY.addAbove}</MenuRow>
      <MenuRow onClick={() => add(false)}>{EDITOR_COPY.addBelow}</MenuRow>
      <MenuRow keys="⌘D" onClick={() => onAct({ kind: 'duplicate', name })}>
        {EDITOR_COPY.duplicate}
      </MenuRow>
      <MenuRow onClick={() => onAct({ kind: 'hide', name, hidden: !slide.hidden })}>
        {slide.hidden ? EDITOR_COPY.show : EDITOR_COPY.hide}
      </MenuRow>
      <hr />
      <fieldset>
        <legend className="px-2.5 pt-1 pb-0.5 text-xs text-muted-foreground">{EDITOR_COPY.transition}</legend>
        {SLIDE_TRANSITIONS.map((transition) => (
          <MenuRow
            key={transition}
            checked={transition === chosen}
            onClick={() =>
              transition === chosen ? close() : onAct({ kind: 'transition', name, transition })
            }
          >
            {EDITOR_COPY.transitions[transition]}
          </MenuRow>
        ))}
      </fieldset>
      <hr />
      <MenuRow keys="⌫" className="text-danger" onClick={() => onAct({ kind: 'delete', name })}>
        {EDITOR_COPY.remove}
      </MenuRow>
    </Floating>
  )
}

const MenuRow = ({ keys, children, ...item }: ComponentProps<typeof MenuItem> & { keys?: string }) => (
  <MenuItem {...item}>
    {children}
    {keys && (
      <span aria-hidden className="float-end text-muted-foreground">
        {keys}
      </span>
    )}
  </MenuItem>
)

const LayoutPicker = ({ after, above, x, y, slides, onLayouts, onAct, onChange }: PopupProps<'layouts'>) => {
  const [layouts, setLayouts] = useState<DeckLayout[]>()
  const load = useEffectEvent(onLayouts)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever changed the slides may have added a layout
  useEffect(() => {
    let wanted = true
    load()
      .catch(() => []) // A blank slide can still be added.
      .then((loaded) => wanted && setLayouts(loaded))
    return () => {
      wanted = false
    }
  }, [slides])

  const title = above ? EDITOR_COPY.pickAbove : EDITOR_COPY.pickBelow
  const width = `min(${PICKER_W}px, 100% - ${4 * EDGE}px)`
  return (
    <Floating
      role="dialog"
      aria-label={title}
      onClose={() => onChange(undefined)}
      style={{ width, left: `min(${x}px, 100% - ${width} - ${2 * EDGE}px)`, top: y }}
      className="p-2"
    >
      <h3 className="px-1 pb-1 font-semibold">{title}</h3>
      <div className="grid max-h-75 grid-cols-[repeat(auto-fill,minmax(120px,1fr))] overflow-y-auto">
        {slides[0] && (
          <LayoutTile
            label={EDITOR_COPY.blank}
            size={slides[0]}
            onPick={() => onAct({ kind: 'add', after })}
          />
        )}
        {layouts?.map((layout) => (
          <LayoutTile
            key={layout.name}
            label={layout.label}
            size={layout}
            onPick={() => onAct({ kind: 'add', after, layout: layout.name })}
          >
            <StillSlide frame={{ ...layout, updatedAt: 0 }} scale={LAYOUT_W / layout.width} />
          </LayoutTile>
        ))}
      </div>
      {!layouts?.length && (
        <p className="p-1 text-xs text-muted-foreground">
          {layouts ? EDITOR_COPY.noLayouts : EDITOR_COPY.loadingLayouts}
        </p>
      )}
    </Floating>
  )
}

type TileProps = {
  label: string
  size: Pick<DeckLayout, 'width' | 'height'>
  onPick(): void
  children?: ReactNode
}

const LayoutTile = ({ label, size, onPick, children }: TileProps) => (
  <button
    type="button"
    {...tooltip(label)}
    aria-label={label}
    onClick={onPick}
    className="flex flex-col items-center gap-1 rounded-lg p-1 text-xs -outline-offset-2 hover:bg-muted"
  >
    <span
      className="block overflow-hidden rounded-lg bg-white ring ring-border"
      style={{ width: LAYOUT_W, height: (slideHeight(size) * LAYOUT_W) / size.width }}
    >
      {children}
    </span>
    <span className="max-w-full truncate">{label}</span>
  </button>
)

/** A panel that takes the focus. It closes on a press outside, and when the window loses the focus. */
const Floating = ({ onClose, className, ...rest }: ComponentProps<'div'> & { onClose(): void }) => {
  const panel = useRef<HTMLDivElement>(null)
  useAway(true, panel, onClose, '[data-slide-menu-toggle]')
  useWindowEvent('blur', onClose)
  useEffect(() => {
    const stopRoving = rovingList(panel.current)
    panel.current?.querySelector('button')?.focus({ preventScroll: true })
    return stopRoving
  }, [])
  return (
    <div
      {...rest}
      ref={panel}
      className={classes(
        'absolute z-40 max-h-[calc(100%-8px)] overflow-y-auto rounded-xl border bg-background text-sm shadow-float',
        className,
      )}
    />
  )
}
