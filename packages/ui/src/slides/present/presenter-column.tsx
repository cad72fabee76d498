import type { DesignFrame } from '@pelmoria/contract'
import { useState } from 'react'
import { Button, classes, useTimeout } from '../../kit'
import { StillSlide, slideHeight } from '../store'
import { useFit } from './screen-hooks'
import { elapsedText } from './show-rules'
import { SLIDE_COPY as COPY } from './texts'

const TICK_MS = 1000
const HEADING = 'text-sm font-medium text-muted-foreground'
const PREVIEW_BOX = 'grid aspect-video w-full shrink-0 place-items-center overflow-hidden rounded-xl bg-muted'

type PreviewProps = { frame: DesignFrame; loaded?: boolean }

const Preview = ({ frame, loaded }: PreviewProps) => {
  const { ref, scale } = useFit(frame.width, slideHeight(frame))
  return (
    <div ref={ref} className={classes(PREVIEW_BOX, 'relative')}>
      <div
        className="absolute overflow-hidden bg-white"
        style={{ width: frame.width * scale, height: slideHeight(frame) * scale }}
      >
        {loaded !== false && <StillSlide frame={frame} scale={scale} />}
      </div>
    </div>
  )
}

const Clock = ({ since }: { since: number }) => {
  const [now, setNow] = useState(Date.now)
  // Each tick aims at the next whole second, so that no digit is skipped.
  useTimeout(() => setNow(Date.now()), TICK_MS - (Math.max(0, now - since) % TICK_MS), now)
  return (
    <span role="timer" aria-label={COPY.clock} className="text-[32px] leading-10 font-semibold tabular-nums">
      {elapsedText(now - since)}
    </span>
  )
}

type Props = {
  next: DesignFrame | undefined
  nextLoaded?: boolean
  notes: string
  /** The time at which the clock was started. */
  since: number
  onRestart: () => void
  className: string
}

/** The speaker's view: the next slide, the time and the notes. */
export const PresenterColumn = ({ next, nextLoaded, notes, since, onRestart, className }: Props) => (
  <aside
    aria-label={COPY.presenter}
    className={classes('flex min-h-0 flex-col gap-2 bg-ground p-4', className)}
  >
    <h2 className={HEADING}>{COPY.nextSlide}</h2>
    {next ? (
      <Preview frame={next} loaded={nextLoaded} />
    ) : (
      <p className={classes(PREVIEW_BOX, 'text-muted-foreground')}>{COPY.last}</p>
    )}
    <div className="my-1 flex items-center justify-between gap-3">
      <Clock key={since} since={since} />
      <Button size="sm" onClick={onRestart}>
        {COPY.resetClock}
      </Button>
    </div>
    <h2 className={HEADING}>{COPY.notes}</h2>
    <section
      aria-label={COPY.notes}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a box that scrolls
      tabIndex={0}
      className={classes(
        'min-h-0 flex-1 overflow-y-auto rounded-xl bg-background p-3 whitespace-pre-wrap',
        notes ? 'text-xl leading-relaxed' : 'text-muted-foreground',
      )}
    >
      {notes || COPY.noNotes}
    </section>
  </aside>
)
