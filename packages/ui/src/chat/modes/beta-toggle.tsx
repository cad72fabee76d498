import { useChange } from '../../client/use-change'
import { Button, classes } from '../../kit'
import { UI } from '../../texts'
import { type ControlProps, reasonOf } from '../control-props'
import { LIT } from './mode-button'

/** Turns the conversation into a beta one, until it has begun. */
export const BetaToggle = ({ client, view, onProblem }: ControlProps) => {
  const { busy, change } = useChange(onProblem, (error) => reasonOf(error, UI.beta.failed))
  const { key, beta } = view
  if (!beta) return null
  const { on, locked } = beta
  if (locked) {
    return (
      on && (
        <span
          title={UI.beta.locked}
          className={classes('rounded-full px-2.5 py-1.5 text-xs font-medium', LIT)}
        >
          {UI.beta.label}
        </span>
      )
    )
  }
  return (
    <Button
      variant="ghost"
      size="sm"
      role="switch"
      aria-checked={on}
      title={on ? UI.beta.on : UI.beta.off}
      className={classes(on && LIT)}
      aria-disabled={busy}
      onClick={() => change(() => client.call('session.setBeta', { key, on: !on }))}
    >
      {UI.beta.label}
    </Button>
  )
}
