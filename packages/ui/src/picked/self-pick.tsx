import type { DesktopShell } from '@pelmoria/contract'
import { type PointerEvent, useState } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { classes } from '../kit'
import { describeElement, elementAt, OWN, selectorStep, visiblePart } from './own-element'
import { pickStore } from './pick-store'
import { SELF_PICK_COPY } from './texts'
import { useEscape } from './use-escape'

interface Props {
  shell: DesktopShell
  sessionKey: string
  onDone(): void
}

/** The browser's top layer is above menus and embedded pages. */
const showOnTop = (overlay: HTMLElement | null) => overlay?.showPopover()

/** An overlay on which the person picks one element of the application's own window for the next message. */
export const SelfPick = ({ shell, sessionKey, onDone }: Props) => {
  const [hovered, setHovered] = useState<Element>()
  const [finishing, setFinishing] = useState(false)
  useEscape(true, onDone)

  const pick = async (event: PointerEvent) => {
    event.preventDefault()
    event.stopPropagation()
    const element = elementAt(event.clientX, event.clientY)
    if (finishing || !element) return
    flushSync(() => setFinishing(true))
    await new Promise(requestAnimationFrame) // the outline must be gone before the screenshot
    const image = await shell.selfPick.capture(visiblePart(element)).catch(() => null) // sent without a screenshot
    pickStore.add(sessionKey, { ...describeElement(element), image })
    onDone()
  }

  return createPortal(
    <div
      {...{ [OWN]: '' }}
      ref={showOnTop}
      popover="manual"
      role="dialog"
      aria-label={SELF_PICK_COPY.button}
      onPointerMove={({ clientX, clientY }) => setHovered(elementAt(clientX, clientY))}
      onPointerDown={pick}
      className="fixed inset-0 size-full cursor-crosshair overflow-hidden bg-transparent select-none"
    >
      {!finishing && hovered && <Outline element={hovered} />}
      {!finishing && (
        <p className="absolute top-3 left-1/2 w-max -translate-x-1/2 rounded-full bg-foreground px-4 py-1.5 text-sm text-background">
          {SELF_PICK_COPY.picking}
        </p>
      )}
    </div>,
    document.body,
  )
}

const Outline = ({ element }: { element: Element }) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return (
    <div style={{ left, top, width, height }} className="absolute border-2 border-info bg-info/10">
      <span
        className={classes(
          'absolute max-w-96 truncate rounded-lg bg-info px-1.5 text-xs text-background',
          top < 24 ? 'top-0' : 'bottom-full mb-1',
          left > innerWidth / 2 ? '-right-0.5' : '-left-0.5',
        )}
      >
        {selectorStep(element)}
      </span>
    </div>
  )
}
