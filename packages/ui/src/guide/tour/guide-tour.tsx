import './guide-tour.css'
import { useId, useRef } from 'react'
import { Button, isByKey, MORPH_MS, motionOk, useWindowEvent } from '../../kit'
import type { GuideApp } from '../guide-log'
import { fillGuide, guideText } from '../texts'
import { padded, placeBubble } from './place-bubble'
import { type TourStep, useTour } from './use-tour'

const TOUR: readonly TourStep[] = [
  { id: 'start-cards', target: 'start-cards' },
  { id: 'composer', target: 'composer' },
  { id: 'rail-tools', target: 'rail-tools' },
  { id: 'approval-card', target: 'approval-card' },
  { id: 'team-chat', target: 'team-chat' },
  { id: 'settings', target: 'settings', only: 'desktop' },
]

/** How long the next step may take to appear after "next" was pressed by key. The focus then moves to its button. */
const FOCUS_DELAY_MS = 50

interface Props {
  steps?: readonly TourStep[]
  app?: GuideApp
}

/** Points at the main elements of the screen, one after the other, as they appear. */
export const GuideTour = ({ steps = TOUR, app = 'desktop' }: Props) => {
  const { shown, next, skip } = useTour(steps, app)
  const bubble = useRef<HTMLElement>(null)
  const main = useRef<HTMLButtonElement>(null)
  const titleId = useId()

  useWindowEvent('keydown', (event) => {
    if (!shown || event.key !== 'Escape' || event.defaultPrevented) return
    const focused = document.activeElement
    if (focused && focused !== document.body && !bubble.current?.contains(focused)) return
    skip()
  })

  if (!shown) return null
  const { tour } = guideText()
  const { title, body } = tour.steps[shown.id]
  const place = placeBubble(shown.box, shown.avoid, innerWidth, innerHeight)
  const duration = motionOk() ? `${MORPH_MS}ms` : '1ms'
  return (
    <>
      <div
        aria-hidden="true"
        data-guide-ring=""
        style={{ ...padded(shown.box), transitionDuration: duration }}
        className="guide-ring"
      />
      {place && (
        <section
          key={shown.id}
          ref={bubble}
          role="dialog"
          aria-live="polite"
          aria-labelledby={titleId}
          data-guide-step={shown.id}
          style={{
            left: place.left,
            top: place.top,
            width: place.width,
            transformOrigin: place.transformOrigin,
            animationDuration: duration,
          }}
          className="guide-bubble flex flex-col gap-1 border bg-background p-4 shadow-float"
        >
          <p className="text-xs text-muted-foreground">
            {fillGuide(tour.count, { n: shown.position + 1, m: shown.total })}
          </p>
          <h2 id={titleId} className="font-semibold">
            {title}
          </h2>
          <p className="text-sm text-muted-foreground">{body}</p>
          <div className="mt-3 flex justify-end gap-2">
            {!shown.last && (
              <Button variant="ghost" size="sm" onClick={skip}>
                {tour.skip}
              </Button>
            )}
            <Button
              ref={main}
              variant="primary"
              size="sm"
              // biome-ignore lint/plugin: the next step has a new button, which a keyboard user needs to continue
              onClick={() => {
                next()
                if (isByKey()) setTimeout(() => main.current?.focus(), FOCUS_DELAY_MS)
              }}
            >
              {shown.last ? tour.done : tour.next}
            </Button>
          </div>
        </section>
      )}
    </>
  )
}
