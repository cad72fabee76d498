/*
 * Asks the person whether a link requested by a mod may be opened, and reports the answer through
 * `onAnswer`. It shows the whole address and opens nothing itself.
 */
import type { ModPlace } from '@pelmoria/contract'
import { useState } from 'react'
import { Button, classes, useTimeout } from '../../kit'
import { MOD_COPY } from '../texts'

/** The button ignores clicks for this long, so that a click meant for something else does not confirm the link. */
const ARM_MS = 600

const FLOATING = 'absolute right-2 z-30 w-90 max-w-[90vw] rounded-xl border bg-background shadow-float'
/**
 * A band's question drops below it and a chip's rises above it, while in a tab it takes its own
 * row. Other places get no position classes.
 */
const POSITION: Partial<Record<ModPlace, string>> = {
  tab: 'shrink-0 border-y bg-muted/50',
  band: `${FLOATING} top-full mt-1`,
  chip: `${FLOATING} bottom-full mb-2`,
}

type Props = { url: string; place: ModPlace; onAnswer: (open: boolean) => void }

export const LinkQuestion = ({ url, place, onAnswer }: Props) => {
  const [armed, setArmed] = useState(false)
  // Counted from mount and never reset. `ModFrame` keeps the first link until it is answered and
  // then removes this question, so the next one starts unarmed. Refusing works at once.
  useTimeout(() => setArmed(true), ARM_MS)
  return (
    <div role="alert" className={classes('flex flex-col gap-2 p-3 text-sm', POSITION[place])}>
      <p className="max-h-40 overflow-y-auto">
        {MOD_COPY.openAsk}
        <span className="font-medium break-all">{url}</span>
      </p>
      <div className="flex justify-end gap-2">
        <Button size="sm" variant="primary" disabled={!armed} onClick={() => onAnswer(true)}>
          {MOD_COPY.openYes}
        </Button>
        <Button size="sm" onClick={() => onAnswer(false)}>
          {MOD_COPY.openNo}
        </Button>
      </div>
    </div>
  )
}
