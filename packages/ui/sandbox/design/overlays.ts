/*
 * Paints frames, guide lines and a resize handle above the page, in coordinates of the visible
 * area. The constructor builds one fixed element with four layers, and each draw method replaces
 * the whole content of its own layer, so callers pass the full state each time. The boxes do not
 * follow the page, so they must be drawn again after scrolling or a layout change.
 */
import type { PageBox } from '@pelmoria/contract'
import { viewSize } from './elements'
import { ACCENT, ACCENT_EDGE, addRules } from './styles'

/** A length in pixels of the screen, however small the host shows the page. */
const screenPx = (count: number) => `calc(${count}px / var(--pmx-scale, 1))`

/**
 * `!important` in the `:host` rule makes it win over the design's own rules for this element. At a
 * scale of 0.5, a border of 2 becomes 4px here, which is 2 pixels on the screen.
 */
const RULES = `
:host { all: initial !important; position: fixed !important; inset: 0 !important; z-index: 2147483647 !important; pointer-events: none !important }
div { position: absolute; box-sizing: border-box }
.hover, .outline, .handle { border: ${screenPx(2)} solid ${ACCENT}; box-shadow: 0 0 0 ${screenPx(1)} ${ACCENT_EDGE} }
.hover { background: ${ACCENT}1f }
.marquee { border: ${screenPx(1)} dashed ${ACCENT_EDGE}; background: ${ACCENT}14 }
.guide { min-width: ${screenPx(1)}; min-height: ${screenPx(1)}; background: ${ACCENT}; box-shadow: 0 0 0 ${screenPx(0.5)} ${ACCENT_EDGE} }
.handle { right: ${screenPx(-7)}; bottom: ${screenPx(-7)}; width: ${screenPx(12)}; height: ${screenPx(12)}; border-radius: ${screenPx(2)}; background: #fff; cursor: nwse-resize; pointer-events: auto }`

const createBox = (name: string, box?: PageBox): HTMLElement => {
  const element = document.createElement('div')
  element.className = name
  if (box) element.style.cssText = `left: ${box.x}px; top: ${box.y}px; width: ${box.w}px; height: ${box.h}px`
  return element
}

/**
 * Draws selection and guides over a design. They are in a shadow tree, so that the design's styles and queries do not
 * affect them.
 */
export class Overlays {
  private readonly root = document.createElement('pelmoria-overlays')
  private readonly guides = createBox('')
  private readonly hover = createBox('')
  private readonly outlines = createBox('')
  private readonly marquee = createBox('')
  /**
   * Kept for the lifetime of the object and moved from outline to outline.
   */
  private readonly handle = createBox('handle')

  constructor() {
    const shadow = this.root.attachShadow({ mode: 'open' })
    addRules(RULES, shadow)
    // Later layers paint over earlier ones.
    shadow.append(this.guides, this.hover, this.outlines, this.marquee)
    // Outside `body`, so a script that replaces the body's content leaves the overlays in place.
    document.documentElement.append(this.root)
  }

  /** Whether a pointer event hit the resize handle. Nothing else here receives pointer events. */
  owns(element: Element | null): boolean {
    // Listeners outside the shadow tree see its host element as the target, not the handle itself.
    return element === this.root
  }

  setScale(scale: number): void {
    this.root.style.setProperty('--pmx-scale', String(scale))
  }

  clear(): void {
    for (const layer of [this.guides, this.hover, this.outlines, this.marquee]) layer.replaceChildren()
  }

  drawHover(box: PageBox | null): void {
    this.hover.replaceChildren(...(box ? [createBox('hover', box)] : []))
  }

  drawMarquee(box: PageBox | null): void {
    this.marquee.replaceChildren(...(box ? [createBox('marquee', box)] : []))
  }

  drawOutlines(boxes: PageBox[], withHandle: boolean): void {
    this.outlines.replaceChildren(...boxes.map((box) => createBox('outline', box)))
    // Appending moves the handle into the first new outline. Without boxes it stays detached.
    if (withHandle) this.outlines.firstElementChild?.append(this.handle)
  }

  drawGuides(xs: number[] = [], ys: number[] = []): void {
    const { w, h } = viewSize()
    // Keeps a line on the far edge visible: in a view 800 wide, x = 800 is drawn at 799.
    this.guides.replaceChildren(
      ...xs.map((x) => createBox('guide', { x: Math.min(x, w - 1), y: 0, w: 1, h })),
      ...ys.map((y) => createBox('guide', { x: 0, y: Math.min(y, h - 1), w, h: 1 })),
    )
  }
}
