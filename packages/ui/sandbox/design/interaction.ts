import type { DesignMode } from '@pelmoria/contract'
import { EditTool } from './edit-tool'
import { markedAt } from './elements'
import { postToHost } from './host'
import { frameKeyOf } from './keys'
import { Overlays } from './overlays'
import { PickTool } from './pick-tool'
import { TextEditor } from './text-editor'
import type { Tool } from './tool'

/** The longest time between the two clicks of a double click. */
const DOUBLE_CLICK_MS = 300

/** Stores the mode, and passes the person's events to its tool before the design's own listeners get them. */
export class Interaction {
  private mode: DesignMode = 'view'
  private tool: Tool | undefined
  readonly overlays = new Overlays()
  private readonly text = new TextEditor()
  private reportedBusy = false
  private idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    // The browser's own drag would take over the pointer without a "pointerup".
    this.listen('dragstart', (_, event) => event.preventDefault())
    this.listen('pointercancel', (tool) => tool.cancel())
    this.listen('pointerdown', (tool, event) => tool.press(event))
    this.listen('pointermove', (tool, event) => tool.move(event))
    this.listen('pointerout', (tool, event) => event.relatedTarget || tool.leave())
    this.listen('pointerup', (tool, event) => tool.release(event))
    this.listen('click', (tool, event) => tool.click(event))
    this.listen('dblclick', (tool, event) => tool.doubleClick(event))
    this.listen('keydown', (_, event) => this.onKey(event))
    this.listen('input', (_, event) => this.text.contains(event) && this.text.report())
    this.listen('focusout', (_, event) => this.text.contains(event) && this.text.handleBlur())
    this.listen('scroll', () => {}) // only redraws
  }

  private listen<Type extends keyof WindowEventMap>(
    type: Type,
    run: (tool: Tool, event: WindowEventMap[Type]) => void,
  ): void {
    const listener = (event: WindowEventMap[Type]) => {
      if (!this.tool) return
      // Report the press before the tool handles it, so that the host does not replace this page now.
      if (type === 'pointerdown') this.reportBusy(0, true)
      // A second finger pans or zooms, so it must not select or move an element.
      if (type.startsWith('pointer') && !(event as PointerEvent).isPrimary) this.tool.cancel()
      else run(this.tool, event)
      this.tool.draw()
      this.reportBusy(type === 'pointerup' ? DOUBLE_CLICK_MS : 0)
    }
    addEventListener(type, listener, true)
  }

  /**
   * Reports to the host when the person starts and stops editing. Every press is reported. The end is reported after a
   * pause, since the event that ends a text edit may also begin a drag.
   */
  private reportBusy(pause: number, pressed = false): void {
    if (this.mode === 'edit' && this.tool instanceof EditTool && (pressed || this.tool.isBusy)) {
      clearTimeout(this.idleTimer)
      this.idleTimer = undefined
      if (pressed || !this.reportedBusy) postToHost({ type: 'busy', busy: true })
      this.reportedBusy = true
    } else if (this.reportedBusy) {
      this.idleTimer ??= setTimeout(() => {
        this.idleTimer = undefined
        this.reportedBusy = false
        postToHost({ type: 'busy', busy: false })
      }, pause)
    }
  }

  setMode(mode: DesignMode): void {
    if (mode === this.mode) return
    this.mode = mode
    this.text.finish(false)
    this.overlays.clear()
    const canEdit = mode === 'edit' || mode === 'touch'
    if (canEdit) this.tool = new EditTool(this.overlays, this.text, mode === 'touch')
    else this.tool = mode === 'pick' ? new PickTool(this.overlays) : undefined
    document.documentElement.toggleAttribute('data-pmx-pick', mode === 'pick')
    document.documentElement.toggleAttribute('data-pmx-edit', canEdit)
    document.documentElement.toggleAttribute('data-pmx-gestures', mode === 'pick' || mode === 'edit')
  }

  select(offsets: number[]): void {
    this.withEditTool((tool) => tool.select(offsets.map(markedAt)))
  }

  /** Call it when pictures or fonts have loaded, since they move the selected elements. */
  remeasure(): void {
    this.withEditTool((tool) => tool.selected.length > 0 && tool.report())
  }

  nudge(dx: number, dy: number): void {
    if (this.mode === 'edit') this.withEditTool((tool) => tool.nudge(dx, dy))
  }

  editText(at: number): void {
    if (this.mode === 'touch' && !this.text.active) this.withEditTool((tool) => tool.startText(markedAt(at)))
  }

  private withEditTool(run: (tool: EditTool) => void): void {
    if (!(this.tool instanceof EditTool)) return
    run(this.tool)
    this.tool.draw()
  }

  private onKey(event: KeyboardEvent): void {
    // While a Korean syllable is composed, Enter ends the syllable, not the text. Some input methods report this only
    // by the key code 229.
    if (event.isComposing || event.keyCode === 229) return
    if (this.text.active) {
      this.text.handleKey(event)
      return
    }
    const key = frameKeyOf(event, this.mode, this.tool instanceof EditTool && this.tool.selected.length > 0)
    if (!key) return
    event.preventDefault()
    if (key === 'escape') this.select([])
    postToHost({ type: 'key', key, shift: event.shiftKey })
  }
}
