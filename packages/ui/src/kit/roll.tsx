import { useState } from 'react'
import { classes } from './classes'
import { motionOk } from './motion'
import { useTimeout } from './use-timer'

const ROLL_OUT_MS = 600

/** Animates a text change: the new text rolls in from below, the old one out at the top. */
export const Roll = ({ children: text, className }: { children: string; className?: string }) => {
  const [shown, setShown] = useState({ text, change: 0, old: '' })
  if (shown.text !== text) {
    setShown({ text, change: shown.change + 1, old: motionOk() ? shown.text : '' })
  }
  const { change, old } = shown
  const dropOld = () => setShown((now) => (now.change === change ? { ...now, old: '' } : now))
  useTimeout(dropOld, ROLL_OUT_MS, old && change)

  return (
    <span className={classes('roll', className)}>
      <span key={change} className={change > 0 ? 'roll-in' : undefined}>
        {text}
      </span>
      {old && (
        <span key={`old ${change}`} className="roll-out" aria-hidden="true" onAnimationEnd={dropOld}>
          {old}
        </span>
      )}
    </span>
  )
}
